/*
 * Turns a planet's name and a layout of starts into the land of a map plan. The name picks a row
 * of fixed numbers, and noise seeded from the layout then shapes hills and water around camps and
 * roads. The steps build on each other: heights and sea level come first, the mix of grounds reads
 * the heights, and a flood fill over both finds where tanks can go. Ore and vents are then offered
 * only to ground in reach, while trees and rocks go by their distance from camps and roads.
 */
#include "land/worlds.h"

#include <algorithm>
#include <map>
#include <stdexcept>

#include "paint/noise.h"

namespace fixture {
namespace {

struct World {
  Grounds common, patches, heights;  // everywhere, in places, and up the hills
  int sea_level;                     // 0: there is none
  bool lava;
  std::vector<std::string> trees;
  int gravity, least_wind, greatest_wind, tide;
  float bed = 1;  // how steeply it falls below the water: with 8, ships float close to the shore
};

const World& world_of(const std::string& planet) {
  // Built once, on the first call, and const from then on, so the references handed out stay good
  // until the program ends.
  static const std::map<std::string, World> worlds = [] {
    Grounds grass, meadow, earth, rock, sand, ash, red, dust, plate;
    grass.grass = meadow.meadow = earth.earth = rock.rock = sand.sand = ash.ash = red.red = dust.dust = plate.plate = 1;
    std::map<std::string, World> out;
    // Values go by position, in the order of World's fields. A row that stops before the last one
    // keeps a bed of 1; only Archipelago names its own.
    out["Green planet"] = {grass, meadow, rock, 40, false, {"FXTree1", "FXTree2"}, 112, 500, 2500, 18};
    out["Archipelago"] = {grass, sand, rock, 46, false, {"FXTree1"}, 112, 900, 3200, 28, 8};
    out["Slate"] = {rock, dust, rock, 46, false, {"FXTree2", "FXTree1"}, 112, 900, 3000, 24};
    out["Wet Desert"] = {sand, meadow, earth, 42, false, {"FXTree3", "FXTree1"}, 120, 400, 2000, 12};
    out["Desert"] = {sand, earth, rock, 0, false, {"FXTree3"}, 120, 800, 3500, 0};
    out["Lava"] = {ash, rock, rock, 38, true, {"FXTree4"}, 130, 200, 1200, 0};
    out["Red Planet"] = {red, earth, rock, 0, false, {"FXTree3"}, 70, 600, 4000, 0};
    out["Lunar"] = {dust, rock, rock, 0, false, {"FXTree4"}, 40, 0, 0, 0};
    out["Metal"] = {plate, dust, plate, 0, false, {"FXTree4"}, 112, 100, 800, 0};
    return out;
  }();
  const auto found = worlds.find(planet);
  // An unknown name throws instead of falling back to some world.
  if (found == worlds.end()) throw std::runtime_error("there is no world " + planet);
  return found->second;
}

// Adds weights in place and does not bring their sum back to 1, so a patch added with 3 outweighs
// a common ground of 1.
void add(Grounds& to, const Grounds& more, float by) {
  to.grass += by * more.grass, to.meadow += by * more.meadow, to.earth += by * more.earth, to.rock += by * more.rock,
      to.sand += by * more.sand;
  to.ash += by * more.ash, to.red += by * more.red, to.dust += by * more.dust, to.plate += by * more.plate;
}

// The cells to which tanks get from any start.
std::vector<bool> ground_in_reach(const Land& land, const std::vector<Spot>& starts) {
  // Both are in units of height: the greatest step between neighbouring cells, up or down, and the
  // greatest depth below the sea. With a sea level of 40, a cell of height 30 can still be entered
  // and one of 29 cannot.
  constexpr int steepest = 10, deepest = 10;
  std::vector<bool> reached(land.heights.size());
  std::vector<int> open;
  // Pixels become cells by whole division, and cells are numbered row by row. Starts have to lie
  // on the land, as the index is not checked.
  for (const Spot& start : starts)
    open.push_back(static_cast<int>(start.z) / cell_pixels * land.width + static_cast<int>(start.x) / cell_pixels);
  while (!open.empty()) {
    const int cell = open.back(), column = cell % land.width, row = cell / land.width;
    open.pop_back();
    reached[static_cast<std::size_t>(cell)] = true;
    for (const auto& [across, down] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
      // Without this, a step off the end of a row would come out on the next one.
      if (column + across < 0 || column + across >= land.width || row + down < 0 || row + down >= land.height) continue;
      const auto next = static_cast<std::size_t>(cell + down * land.width + across);
      const int height = land.heights[next], from = land.heights[static_cast<std::size_t>(cell)];
      if (reached[next] || std::abs(height - from) > steepest || height < land.sea_level - deepest) continue;
      // Marked when pushed, not when popped, so that two neighbours do not push the same cell
      // twice.
      reached[next] = true;
      open.push_back(static_cast<int>(next));
    }
  }
  return reached;
}

}  // namespace

// Projects the point on the line and clamps the result to its two ends. From (0,0) to (10,0), the
// point (5,3) gives along 0.5 and a distance of 3, while (15,0) gives 1.5, clamped to 1, and a
// distance of 5. The ends must differ, since the square of their distance is the divisor.
float distance_to_line(Spot at, Spot from, Spot to) {
  const float x = to.x - from.x, z = to.z - from.z;
  const float along = std::clamp(((at.x - from.x) * x + (at.z - from.z) * z) / (x * x + z * z), 0.0f, 1.0f);
  return distance(at, {from.x + along * x, from.z + along * z});
}

void settle(const Game& game, MapPlan& plan, const std::string& planet, const Layout& layout) {
  constexpr float lowest = 8;
  const World& world = world_of(planet);
  // The factor keeps the noise of neighbouring layouts apart: offsets from 0 to 8 are added below,
  // so seed 1 uses 97 to 105 and seed 2 uses 194 to 202.
  const std::uint32_t seed = layout.seed * 97;
  const float camp = layout.camp, reach = camp + 130;  // ground of a start: even, and then free
  constexpr float road = 120;                          // from its middle to its rims
  auto away = [&layout](float x, float z) {
    float least = 1e9f;
    for (const Spot& start : layout.starts) least = std::min(least, distance(start, {x, z}));
    return least;
  };
  // Armies go from each camp to the next on dry and even ground.
  auto off_road = [&layout, seed](float x, float z) {
    // Shifts the point before measuring, which makes the straight road wind. Noise of 0.5 leaves
    // it in place, 0.75 shifts it by 40 pixels on each axis.
    const float bend = 160 * (drifts(x / 260, z / 260, 2, seed + 7) - 0.5f);
    float least = 1e9f;
    // Roads join the starts in the order of the list. With fewer than two there is no road, and
    // the distance stays huge.
    for (std::size_t i = 1; i < layout.starts.size(); ++i)
      least = std::min(least, distance_to_line({x + bend, z - bend}, layout.starts[i - 1], layout.starts[i]));
    return least;
  };
  plan.header.set("planet", planet), plan.header.set("gravity", world.gravity),
      plan.header.set("tidalstrength", world.tide);
  plan.header.set("minwindspeed", world.least_wind), plan.header.set("maxwindspeed", world.greatest_wind);
  plan.land.sea_level = world.sea_level, plan.land.lava = world.lava;
  plan.raise([&, seed](float x, float z) {
    // Near 0 on a camp or a road and 1 in the free land. As a product, either of the two is enough
    // to hold the ground even.
    const float open = smooth(camp, reach, away(x, z)) * smooth(road, road + 120, off_road(x, z));
    const float hill = smooth(0.5f, 0.72f, drifts(x / 230, z / 230, 3, seed)) * layout.hills;
    // The base of 64 lies above the highest sea level in the table, 46, which is what keeps camps
    // and roads dry where open is 0.
    float height = 64 + hill * open;
    if (world.sea_level > 0) {
      // More water lowers the noise needed for a basin: it begins at 0.57 for a water of 0.5, and
      // at 0.21 for 1.7.
      const float wet =
          smooth(0.72f - 0.3f * layout.water, 0.84f - 0.3f * layout.water, drifts(x / 330, z / 330, 3, seed + 1));
      // At its deepest this takes 64 down to 8, the same floor as lowest.
      height -= 56 * wet * open;
      const float depth = static_cast<float>(world.sea_level) - height;
      // Multiplies the depth by bed. With the sea at 46 and a height of 44, a bed of 8 takes off
      // another 14, giving 30, which is 16 deep instead of 2.
      if (depth > 0) height = std::max(lowest, height - (world.bed - 1) * depth);
    }
    return layout.shape ? layout.shape(x, z, height) : height;
  });
  // Keeps a reference to the plan and reads the heights when it is called, so it must be called
  // while this plan still lives at the same place.
  plan.land.grounds = [&plan, &world, seed](float x, float z) {
    Grounds g = world.common;
    add(g, world.patches, 3 * smooth(0.52f, 0.6f, drifts(x / 190, z / 190, 3, seed + 2)));
    add(g, world.heights, 2.5f * smooth(76, 96, plan.land.height_at(x, z)));
    return g;
  };
  const auto inside = [last = static_cast<float>(plan.land.width * cell_pixels) - 64](float at) {
    return std::clamp(at, 64.0f, last);
  };
  // The five offsets are 161 to 167 pixels long, so the first ore lies just within the default
  // camp of 170.
  for (const Spot& start : layout.starts)
    for (const Spot& off : {Spot{150, 60}, Spot{-140, 90}, Spot{20, -160}, Spot{-10, 165}, Spot{-140, -80}})
      plan.try_place(game, "FXOre", {inside(start.x + off.x), inside(start.z + off.z)});
  // Builders would try in vain to get to ore on a cliff.
  const std::vector<bool> reach_of_tanks = ground_in_reach(plan.land, layout.starts);
  // Keeps further ore and vents clear of the camp, which has its own five, and looks up the cell
  // in the flood fill. The clamps keep a point on the rim inside the array.
  auto in_reach = [&](float x, float z) {
    const int column = std::clamp(static_cast<int>(x) / cell_pixels, 0, plan.land.width - 1);
    const int row = std::clamp(static_cast<int>(z) / cell_pixels, 0, plan.land.height - 1);
    return away(x, z) > camp + 70 && reach_of_tanks[static_cast<std::size_t>(row * plan.land.width + column)];
  };
  plan.scatter(game, {"FXOre"}, 260, seed + 8, [&](float x, float z) { return in_reach(x, z) ? 0.6f : 0.0f; });
  if (layout.bare) return;
  plan.scatter(game, {"FXVent"}, 420, seed + 6, [&](float x, float z) { return in_reach(x, z) ? 0.7f : 0.0f; });
  plan.scatter(game, world.trees, 30, seed + 3, [&](float x, float z) {
    // Keeps trees off the even strip that armies use. Rocks below are held back from the camps
    // only.
    if (off_road(x, z) < road) return 0.0f;
    return away(x, z) > camp + 20 ? 0.6f * smooth(0.5f, 0.62f, drifts(x / 170, z / 170, 3, seed + 4)) : 0.0f;
  });
  plan.scatter(game, {"FXRock"}, 90, seed + 5, [&](float x, float z) { return away(x, z) > camp + 40 ? 0.25f : 0.0f; });
}

}  // namespace fixture
