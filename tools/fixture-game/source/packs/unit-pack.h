// The unit visual pack: every unit prepared as meshes, which may be changed before they are written.
#pragma once

#include "game-files.h"
#include "piece-meshes.h"

namespace fixture {

using Levels = std::array<Fineness, 3>;

inline constexpr Levels usual_levels = {{{.bevelled = true, .round_sides = 12},
                                         {.round_sides = 10},
                                         {.undersides = false, .round_sides = 6, .smallest_part = 9}}};

struct PreparedSurface {
  std::string name, material;
  bool tinted = false;
  std::array<Triangles, 3> levels;  // an empty one is omitted
};

// Parent and counts are those of the model's file, in whose order the pieces stand.
struct PreparedPiece {
  std::string name;
  int parent = -1;
  std::size_t points = 0, faces = 0;
  std::vector<PreparedSurface> surfaces;
};

struct PreparedUnit {
  std::string key;        // the unit's name in small letters
  std::string signature;  // of its model's file
  std::vector<PreparedPiece> pieces;
};

struct UnitPack {
  TrimSheet sheet;
  std::vector<PreparedUnit> units;
};

UnitPack prepare_units(const Game& game, const Levels& levels = usual_levels);

// The surfaces for a piece of these solids.
std::vector<PreparedSurface> surfaces_of(const std::vector<Solid>& solids, const TrimSheet& sheet,
                                         const Levels& levels);

// "unit-visuals.uvp" with its meshes, and "world-materials.tdf" with its pictures: all that the workbench opens.
void add_unit_pack(Files& files, const UnitPack& pack);

}  // namespace fixture
