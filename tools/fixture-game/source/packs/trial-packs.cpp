#include "trial-packs.h"

#include <algorithm>

#include "unit-pack.h"

namespace fixture {
namespace {

PreparedUnit& unit_of(UnitPack& pack, std::string_view key) {
  return *std::ranges::find(pack.units, key, &PreparedUnit::key);
}

UnitPack heavy(UnitPack pack) {
  for (PreparedUnit& unit : pack.units)
    for (PreparedPiece& piece : unit.pieces)
      for (PreparedSurface& surface : piece.surfaces)
        for (Triangles& level : surface.levels) {
          const auto once = level.faces;
          for (int copy = 0; copy < 2; ++copy) level.faces.insert(level.faces.end(), once.begin(), once.end());
        }
  return pack;
}

UnitPack flawed(UnitPack pack) {
  char& digit = unit_of(pack, "armflash").signature.front();
  digit = digit == '0' ? '1' : '0';

  Triangles& mesh = unit_of(pack, "armsolar").pieces.front().surfaces.at(0).levels[0];
  const std::size_t first = mesh.corners.size();
  mesh.corners.resize(first + 3, Corner{mesh.corners.front()});
  mesh.faces.push_back({first, first + 1, first + 2});

  auto& pieces = unit_of(pack, "armpw").pieces;
  for (std::size_t piece = 0; piece + 1 < pieces.size(); ++piece) pieces[piece].surfaces.clear();
  return pack;
}

void add_as(Files& files, const std::string& name, const UnitPack& pack) {
  Files own;
  add_unit_pack(own, pack);
  for (auto& [path, data] : own) files[name + "/" + path] = std::move(data);
}

}  // namespace

Files trial_packs(const Game& game) {
  UnitPack few = prepare_units(game);
  std::erase_if(few.units, [](const PreparedUnit& unit) {
    return unit.key != "armflash" && unit.key != "armpw" && unit.key != "armsolar";
  });
  Files files;
  add_as(files, "heavy", heavy(few));
  add_as(files, "flawed", flawed(few));
  return files;
}

}  // namespace fixture
