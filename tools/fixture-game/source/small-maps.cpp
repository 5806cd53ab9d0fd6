// The small skirmish maps of content/skirmishes.txt, each with something that the great ones lack.
#include <algorithm>
#include <cmath>

#include "noise.h"
#include "worlds.h"

namespace fixture {
namespace {

// Cells along one edge. The metal of Oxbow is counted by it too.
constexpr int cells = 96;
constexpr float side = cells * cell_pixels;

// On a ring around the middle, from the west.
std::vector<Spot> ring(int players) {
  std::vector<Spot> out;
  // Leaves a tenth of the map between the ring and the nearest edge.
  constexpr float reach = side * 0.4f;
  for (int i = 0; i < players; ++i) {
    // Steps are equal, so with an even number of players the spot half the list further on lies
    // opposite. The 0.35 turns the ring by some 20 degrees.
    const float angle = 3.1415927f + 6.2831853f * static_cast<float>(i) / static_cast<float>(players) + 0.35f;
    out.push_back({std::round(side / 2 + reach * std::cos(angle)), std::round(side / 2 + reach * std::sin(angle))});
  }
  return out;
}

void add_own_units(Block& schema) {
  add_unit(schema, "ARMFLASH", 1, {300, 300}, facing_east);
  add_unit(schema, "CORAK", 11, {500, 520}, 0);
  add_unit(schema, "CORMIST", 11, {540, 520}, 0).set("CreationCountdown", 60);
}

// Goes by the name of the map, so a new name in the list loses its peculiarity without a word.
// What is set in schema holds for the first schema alone.
void add_peculiarities(MapPlan& plan, Block& schema) {
  if (plan.name == "Escarpment") add_own_units(schema);
  if (plan.name == "Inlet v1.2") {
    // The schema must have its block of features already, as the result of the search is used
    // unchecked.
    Block& wall = std::ranges::find(schema.blocks, "features", &Block::name)->add("feature0");
    wall.set("FeatureName", "DragonsTeeth"), wall.set("XPos", 48), wall.set("ZPos", 12);
  }
  if (plan.name == "Passage") {
    plan.header.set("lavaworld", 1), plan.header.set("waterdoesdamage", 1), plan.header.set("waterdamage", 20);
  }
  if (plan.name == "Quarry") {
    schema.set("MeteorWeapon", "FXSTONE"), schema.set("MeteorRadius", 300), schema.set("MeteorDensity", "1.2");
    schema.set("MeteorDuration", 8), schema.set("MeteorInterval", 60);
  }
  if (plan.name == "Oxbow") {
    // Metal lies where the river ran.
    for (int i = 0; i < cells * cells; ++i) {
      // Row by row: i = 100 is column 4 of row 1. With smooth() between 0 and 1 the metal runs
      // from 3 to 63.
      const auto x = static_cast<float>(i % cells), z = static_cast<float>(i / cells);
      plan.metal.push_back(static_cast<std::uint8_t>(3 + 60 * smooth(0.55f, 0.7f, clouds(x / 9, z / 9, 2, 7))));
    }
  }
}

}  // namespace

void add_small_maps(Game& game) {
  // Counts the lines, so a map put in between changes the land of those behind it.
  std::uint32_t seed = 0;
  for (const Line& line : read_lines(game.sources / "skirmishes.txt")) {
    MapPlan plan(line.word(0), line.word(5), cells);
    const std::vector<Spot> starts = ring(line.whole(2));
    settle(game, plan, line.word(1), {starts, line.number(3), line.number(4), ++seed, 230});
    plan.header.set("numplayers", line.word(2));
    // Up to 2 players make group 1, 3 or 4 make 2, more make 4.
    const int group = line.whole(2) > 4 ? 4 : line.whole(2) > 2 ? 2 : 1;
    plan.add_schema("Network " + std::to_string(group), starts);
    // Two starts that face each other, 0 and 2 of four. Group 1 has a "Network 1" from the line
    // above.
    if (group > 1) plan.add_schema("Network 1", {starts[0], starts[starts.size() / 2]});
    add_peculiarities(plan, plan.header.blocks.front());
    plan.add_to(game);
  }
}

}  // namespace fixture
