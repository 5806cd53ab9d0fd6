/*
 * Makes three packs for trying out tools, all from the same three prepared units. One has its
 * triangles repeated, one carries deliberate faults, and one has its shapes replaced by plain
 * boxes. Each maker takes the pack by value, so its changes do not reach the next, and each result
 * is written under a folder of its own name.
 */
#include "trial-packs.h"

#include <algorithm>

#include "unit-pack.h"
#include "units/unit-models.h"

namespace fixture {
namespace {

// The key must be in the pack, as the result of the search is used unchecked.
PreparedUnit& unit_of(UnitPack& pack, std::string_view key) {
  return *std::ranges::find(pack.units, key, &PreparedUnit::key);
}

UnitPack heavy(UnitPack pack) {
  for (PreparedUnit& unit : pack.units)
    for (PreparedPiece& piece : unit.pieces)
      for (PreparedSurface& surface : piece.surfaces)
        for (Triangles& level : surface.levels) {
          // Copied first, because a vector must not be handed its own elements as a range to
          // insert. Two more copies make three times the faces.
          const auto once = level.faces;
          for (int copy = 0; copy < 2; ++copy) level.faces.insert(level.faces.end(), once.begin(), once.end());
        }
  return pack;
}

UnitPack flawed(UnitPack pack) {
  // Changes one character and keeps the length, so the signature is sure to differ from the right
  // one.
  char& digit = unit_of(pack, "armflash").signature.front();
  digit = digit == '0' ? '1' : '0';

  Triangles& mesh = unit_of(pack, "armsolar").pieces.front().surfaces.at(0).levels[0];
  const std::size_t first = mesh.corners.size();
  // Three corners at the same place, joined by a face with no area.
  mesh.corners.resize(first + 3, Corner{mesh.corners.front()});
  mesh.faces.push_back({first, first + 1, first + 2});

  auto& pieces = unit_of(pack, "armpw").pieces;
  // Strips the surfaces from every piece but the last, and leaves the pieces themselves in the
  // list.
  for (std::size_t piece = 0; piece + 1 < pieces.size(); ++piece) pieces[piece].surfaces.clear();
  return pack;
}

// Small closed boxes that keep apart and above the ground in every pose, but for the tank's barrel in its turret.
UnitPack clear(UnitPack pack, const Game& game) {
  static constexpr struct {
    std::string_view unit, piece;
    Point least, most;
  } boxes[] = {{"armflash", "base", {-5, 4, -10}, {5, 7, 10}},
               {"armflash", "turret", {-4, 0, -4}, {4, 4, 4}},
               {"armflash", "sleeve", {-0.75f, -0.75f, -1}, {0.75f, 0.75f, 10}},
               {"armsolar", "base", {-8, 4, -8}, {8, 7, 8}},
               {"armsolar", "lens", {-2, 5, -2}, {2, 7, 2}},
               {"armsolar", "leaf1", {-2, 0, 4}, {2, 1, 8}},
               {"armsolar", "leaf2", {-2, 0, -8}, {2, 1, -4}},
               {"armsolar", "leaf3", {-8, 0, -2}, {-4, 1, 2}},
               {"armsolar", "leaf4", {4, 0, -2}, {8, 1, 2}}};
  const Block& tank = *std::ranges::find(game.units, "ARMFLASH", &Block::name);
  const Finish hull = unit_model(game, tank).pieces.front().solids.front().wall;
  std::erase_if(pack.units, [](const PreparedUnit& unit) { return unit.key == "armpw"; });
  // Pieces that the table does not name stay without surfaces.
  for (PreparedUnit& unit : pack.units)
    for (PreparedPiece& piece : unit.pieces) piece.surfaces.clear();
  for (const auto& [unit, piece, least, most] : boxes) {
    Solid box{{}, {}, hull, hull};
    // Goes once around the base, adding to both outlines in step, as low and high are paired by
    // index.
    for (const auto& [x, z] : {std::pair{least.x, least.z}, {most.x, least.z}, {most.x, most.z}, {least.x, most.z}})
      box.low.push_back({x, least.y, z}), box.high.push_back({x, most.y, z});
    std::ranges::find(unit_of(pack, unit).pieces, piece, &PreparedPiece::name)->surfaces =
        surfaces_of({box}, pack.sheet, {});
  }
  return pack;
}

void add_as(Files& files, const std::string& name, const UnitPack& pack) {
  Files own;
  add_unit_pack(own, pack);
  // The prefix is added afterwards, so the pack is written as if it stood alone. The name heavy is
  // also part of a path that check_ours looks for in main.cpp.
  for (auto& [path, data] : own) files[name + "/" + path] = std::move(data);
}

}  // namespace

Files trial_packs(const Game& game) {
  UnitPack few = prepare_units(game);
  // The makers look up units by these keys, so a unit that one of them changes has to be kept
  // here.
  std::erase_if(few.units, [](const PreparedUnit& unit) {
    return unit.key != "armflash" && unit.key != "armpw" && unit.key != "armsolar";
  });
  Files files;
  add_as(files, "heavy", heavy(few));
  add_as(files, "flawed", flawed(few));
  add_as(files, "clear", clear(few, game));
  return files;
}

}  // namespace fixture
