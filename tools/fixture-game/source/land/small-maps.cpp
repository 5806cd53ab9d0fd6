// The small skirmish maps, each named after a shape in its land, and each with something that the great ones lack.
#include <algorithm>
#include <cmath>

#include "land/landmarks.h"
#include "paint/noise.h"

namespace fixture {
namespace {

struct SmallMap {
  const char *name, *planet, *description;
  std::vector<Spot> starts;
  float hills, water;
  // Stands last so that a row can leave it out; Junction gives its own.
  int cells = small_cells;
};

// On a ring around the middle, from the west.
std::vector<Spot> ring(int players, int cells) {
  std::vector<Spot> out;
  const float side = static_cast<float>(cells * cell_pixels), reach = side * 0.4f;
  for (int i = 0; i < players; ++i) {
    // The half step keeps the first player off the exact west. With ten players the first stands
    // at 198 degrees and the one with index 5 at 378, which is straight across.
    const float angle = 3.1415927f + 6.2831853f * (static_cast<float>(i) + 0.5f) / static_cast<float>(players);
    out.push_back({std::round(side / 2 + reach * std::cos(angle)), std::round(side / 2 + reach * std::sin(angle))});
  }
  return out;
}

// The names are keys as well: landmark_of and both add_peculiarities are given them, and a renamed
// map would lose its peculiarities without an error.
std::vector<SmallMap> small_maps() {
  // The first two lie across from each other, because add_small_maps takes them for the game of
  // two.
  const std::vector<Spot> corners = {{400, 400}, {1648, 1648}, {1648, 400}, {400, 1648}};
  return {
      {"Escarpment",
       "Red Planet",
       "High ground in the north-west, low in the south-east. Two ramps lead up the cliff.",
       {{480, 480}, {1580, 1580}},
       24,
       0},
      {"Fjord",
       "Slate",
       "On foot one goes round the head of the fjord. Whatever floats or flies goes straight.",
       {{380, 1240}, {1680, 1240}},
       40,
       0},
      {"Gravel", "Desert", "Open stones and nowhere to hide. Four camps.", corners, 10, 0},
      {"Inlet v1.2",
       "Wet Desert",
       "A bay between two shores. At its head one can wade.",
       {{1240, 330}, {1240, 1720}},
       24,
       0},
      {"Junction", "Metal", "Up to ten commanders on a floor of steel, and all roads meet in the middle.",
       ring(10, junction_cells), 0, 0, junction_cells},
      {"Knoll", "Green planet", "Three camps around one great hill.", {{400, 500}, {1680, 620}, {1000, 1720}}, 14, 0},
      {"Lowland",
       "Wet Desert",
       "Half of it lies under water, but everyone can wade.",
       {{400, 1500}, {1640, 540}},
       6,
       0},
      {"Mesa",
       "Desert",
       "Table mountains with steep sides. A way up leads to each from the south.",
       {{420, 1620}, {1640, 420}},
       8,
       0},
      {"Narrows", "Lunar", "Two valleys, and one gap between them.", {{420, 1024}, {1628, 1024}}, 20, 0},
      {"Oxbow",
       "Green planet",
       "An old bend of the river is a lake now. The ground inside it is full of metal.",
       {{330, 1640}, {1718, 1640}},
       16,
       0},
      {"Passage",
       "Lava",
       "One way winds through the lava. Keep your feet out of it.",
       {{400, 1640}, {1648, 408}},
       14,
       0},
      {"Quarry", "Lunar", "A pit with steps, ore at its bottom, and stones that fall from the sky.", corners, 12, 0},
  };
}

void add_own_units(Block& schema) {
  add_unit(schema, "ARMFLASH", 1, {620, 420}, facing_east);
  add_unit(schema, "CORAK", 11, {500, 720}, 0);
  // The countdown belongs to this unit alone, as it is set on what this call returns.
  add_unit(schema, "CORMIST", 11, {540, 720}, 0).set("CreationCountdown", 60);
}

// Works on the whole plan, after settle and before the schemas are added. The other function of
// this name changes a schema.
void add_peculiarities(const Game& game, MapPlan& plan) {
  if (plan.name == "Passage")
    plan.header.set("lavaworld", 1), plan.header.set("waterdoesdamage", 1), plan.header.set("waterdamage", 20);
  if (plan.name == "Quarry") {
    for (const Spot& at : {Spot{940, 950}, Spot{1110, 960}, Spot{950, 1110}, Spot{1100, 1100}})
      plan.place(game, "FXOre", at);
    // The capture copies the old function before the new one takes its place. Reading it through
    // `plan` inside would make the function call itself without end.
    plan.land.grounds = [ground = plan.land.grounds](float x, float z) {
      Grounds g = ground(x, z);
      // Full strength up to 560 pixels from the middle, nothing from 640 on. Amounts are shares of
      // a sum, so 2.5 outweighs the other grounds without removing them.
      g.earth += 2.5f * (1 - smooth(560, 640, distance({x, z}, {1024, 1024})));
      return g;
    };
  }
  if (plan.name == "Oxbow") {
    // One value a cell, row by row, as terrain_file reads them by the same index as the heights.
    for (int i = 0; i < plan.land.width * plan.land.height; ++i) {
      const Spot at{static_cast<float>(i % plan.land.width * cell_pixels),
                    static_cast<float>(i / plan.land.width * cell_pixels)};
      // Gives 53 up to 150 pixels from the middle of the bend and 3 from 270 on.
      plan.metal.push_back(
          static_cast<std::uint8_t>(std::lround(3 + 50 * (1 - smooth(150, 270, distance(at, {1024, 1060}))))));
    }
  }
  if (plan.name == "Junction") {
    plan.land.grounds = [floor = plan.land.grounds](float x, float z) {
      Grounds g = floor(x, z);
      g.earth += 9 * junction_road(x, z);
      return g;
    };
  }
}

void add_peculiarities(const std::string& map, Block& schema) {
  if (map == "Escarpment") add_own_units(schema);
  if (map == "Inlet v1.2") {
    // Needs a block named "features" in the schema already, since the result of the search is used
    // as it is.
    Block& wall = std::ranges::find(schema.blocks, "features", &Block::name)->add("feature0");
    wall.set("FeatureName", "DragonsTeeth"), wall.set("XPos", 48), wall.set("ZPos", 12);
  }
  if (map == "Quarry") {
    schema.set("MeteorWeapon", "FXSTONE"), schema.set("MeteorRadius", 300), schema.set("MeteorDensity", "1.2");
    schema.set("MeteorDuration", 8), schema.set("MeteorInterval", 60);
  }
}

}  // namespace

void add_small_maps(Game& game) {
  // Each map's seed is its place in the list, so a row put in between changes the land of those
  // after it.
  std::uint32_t seed = 0;
  for (const SmallMap& map : small_maps()) {
    MapPlan plan(map.name, map.description, map.cells);
    const bool bare = std::string_view(map.planet) == "Metal";  // nothing grows on a floor of steel
    settle(game, plan, map.planet,
           {map.starts, map.hills, map.water, ++seed, 250, landmark_of(map.name, map.starts), bare});
    add_peculiarities(game, plan);
    const std::size_t players = map.starts.size();
    plan.header.set("numplayers", static_cast<int>(players));
    // Ten players give 4, three or four give 2, and two give 1.
    const int group = players > 4 ? 4 : players > 2 ? 2 : 1;
    plan.add_schema("Network " + std::to_string(group), map.starts);
    // Larger maps also get a schema for two. On the ring of ten these are starts 0 and 5, which
    // face each other; otherwise they are the first two.
    if (group > 1) plan.add_schema("Network 1", {map.starts[0], map.starts[players > 4 ? players / 2 : 1]});
    // Must follow add_schema, because it takes the header's first block and there has to be one.
    add_peculiarities(plan.name, plan.header.blocks.front());
    plan.add_to(game);
  }
}

}  // namespace fixture
