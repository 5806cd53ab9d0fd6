/*
 * Puts finished units of the local player straight into a running match. The two searches walk
 * square rings outward from a given unit and hand each plot to the site test. The first plot that
 * passes becomes the middle of the structure's footprint, and the unit is created there at the
 * height of the terrain.
 */
#include "checks/hud/finished-structure.h"

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/match/setup/match-content.h"
#include "base/measures.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using sim::unit_spawn::Slot;

struct Squares {
  i32 smallest, largest;  // plots from the middle to the edge
  i32 step;               // between the plots that are tried
};

Slot* place_around(Runtime& runtime, u16 type, u16 beside, const Squares& squares) {
  const World& world = runtime.match->world;
  if (type == 0 || type >= match_content(runtime).types.size() || beside >= world.unit_count) return nullptr;
  const Unit& unit = world.units[beside];
  if (unit.type_index == 0) return nullptr;
  const i32 column = plot_of(unit.x), row = plot_of(unit.z);
  for (i32 reach = squares.smallest; reach <= squares.largest; ++reach) {
    for (i32 down = -reach; down <= reach; down += squares.step) {
      const bool whole_row = down == -reach || down == reach;
      // The top and bottom rows of a ring are walked whole; the rows between jump by 2 * reach and
      // so touch only the left and right edges. At reach 0 the single row counts as whole, which
      // keeps the jump from being 0 and the loop from never ending.
      for (i32 across = -reach; across <= reach; across += whole_row ? squares.step : 2 * reach) {
        if (Slot* placed = place_finished_structure_at(runtime, type, column + across, row + down)) return placed;
      }
    }
  }
  return nullptr;
}

}  // namespace

Slot* place_finished_structure_at(Runtime& runtime, u16 type, i32 column, i32 row) {
  constexpr u8 nobody = 255;
  if (building_site(*runtime.match, type, column, row, 0, nobody, {}) == 0) return nullptr;
  const u32 footprint = match_content(runtime).types[type].footprint;
  // The low half is the width and the high half the depth: 0x00030002 is 2 plots wide and 3 deep.
  const auto width = static_cast<i16>(footprint & 0xFFFF), depth = static_cast<i16>(footprint >> 16);
  return spawn_finished_unit(runtime, type, middle_of_plots(column, width), middle_of_plots(row, depth));
}

Slot* place_finished_structure(Runtime& runtime, u16 type, u16 beside) {
  return place_around(runtime, type, beside, {8, 39, 2});
}

Slot* place_finished_structure_anywhere(Runtime& runtime, u16 type, u16 beside) {
  const World& world = runtime.match->world;
  return place_around(runtime, type, beside, {0, std::max(world.width_cells, world.height_cells) - 1, 1});
}

Slot* spawn_finished_unit(Runtime& runtime, u16 type, i32 x, i32 z) {
  auto& match = *runtime.match;
  // The sampled height is scaled to 16.16 like x and z, so 10 becomes 655,360.
  const i32 y = match.sample_terrain_height(x, z) * 65'536;
  return match.create({.player = match.world.local_player, .type = type, .place = {x, y, z}, .finished = 1});
}

}  // namespace zq::app
