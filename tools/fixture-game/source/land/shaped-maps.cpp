// Skirmish maps of middle size, each laid out around one landmark.
#include <algorithm>
#include <cmath>

#include "land/worlds.h"
#include "paint/noise.h"

namespace fixture {
namespace {

constexpr int cells = 176;
// 176 cells of 16 pixels make 2,816, so the middle is at 1,408. The places below are in these
// pixels.
constexpr float map_side = cells * cell_pixels, map_middle = map_side / 2;
constexpr float camp_ground = 380;

// The first two starts become the schema for two players, so their order in the layout matters.
// Further starts appear in a second schema.
void add_map(Game& game, MapPlan plan, const std::string& planet, const Layout& layout) {
  settle(game, plan, planet, layout);
  const std::vector<Spot>& starts = layout.starts;
  plan.add_schema("Network 1", {starts[0], starts[1]});
  if (starts.size() > 2) plan.add_schema("Network 2", starts), plan.header.set("numplayers", "2, 4");
  plan.add_to(game);
}

// 1 near either of two rows, 0 far from both.
float near_either(float z, float first, float second, float reach) {
  return 1 - smooth(reach, reach + 130, std::min(std::abs(z - first), std::abs(z - second)));
}

void add_riverford(Game& game) {
  auto river = [](float x, float z, float height) {
    constexpr float deep = 12, ford = 34;
    // How far x is from the river's middle line, which swings 170 pixels to either side.
    const float off = std::abs(x - map_middle - 170 * std::sin((z - map_middle) / 330));
    const float bed = std::lerp(deep, ford, near_either(z, map_middle, 480, 90));
    // The bed is flat for 70 pixels from the middle line, and from 290 on the land keeps its own
    // height. At the fords, near z 1,408 and 480, the bed lies at 34 instead of 12.
    return std::lerp(bed, height, smooth(70, 290, off));
  };
  add_map(game, {"Riverford", "A deep river with two fords. Hovercraft and aircraft need neither.", cells},
          "Green planet", {{{480, 1700}, {2336, 1116}}, 40, 0, 31, camp_ground, river});
}

void add_sickle_bay(Game& game) {
  auto bay = [](float x, float z, float height) {
    // Squeezing z by 0.7 stretches the bay from north to south. Its middle is thus not at z 2,050
    // but at 1,408 + 642 / 0.7, about 2,325.
    const float off = distance({x, map_middle + (z - map_middle) * 0.7f}, {map_middle, 2050}) +
                      160 * (drifts(x / 300, z / 300, 3, 61) - 0.5f);
    return std::lerp(8.0f, height, smooth(470, 760, off));
  };
  add_map(game,
          {"Sickle Bay", "The way by land is long. Across the bay it is short, for those who build ships.", cells},
          "Archipelago", {{{400, 1560}, {2416, 1560}}, 36, 0, 32, camp_ground - 60, bay});
}

void add_twin_passes(Game& game) {
  auto ridge = [](float x, float z, float height) {
    const float off = std::abs(x - map_middle) + 150 * (drifts(x / 240, z / 240, 3, 62) - 0.5f);
    // Adds the full 110 up to 110 pixels from the middle line and nothing from 200 on. Near rows
    // 700 and 2,116, where the camps stand, the last factor is 0 and leaves a pass.
    return height + 110 * (1 - smooth(110, 200, off)) * (1 - near_either(z, 700, 2116, 130));
  };
  add_map(game, {"Twin Passes", "A steep ridge parts west from east. Two passes lead through it.", cells}, "Desert",
          {{{520, 700}, {2296, 700}, {2296, 2116}, {520, 2116}}, 30, 0, 33, camp_ground, ridge});
}

}  // namespace

void add_shaped_maps(Game& game) {
  add_riverford(game);
  add_sickle_bay(game);
  add_twin_passes(game);
}

}  // namespace fixture
