// The maps on which skirmishes are played.
#include <algorithm>
#include <cmath>

#include "land/map-plan.h"
#include "paint/noise.h"

namespace fixture {
namespace {

// Goes with the 256 cells that both plans are made with; change them together.
constexpr float full = 4096;  // pixels along a side of the two great maps

float nearest(const std::vector<Spot>& spots, Spot at) {
  float least = 1e9f;
  for (const Spot& spot : spots) least = std::min(least, distance(spot, at));
  return least;
}

// A wide plain with a wooded middle, low hills at its rims and a lake in the far corner.
void add_embar_plateau(Game& game) {
  // Heights and sea level come first, since the ground rule, place and scatter all read them.
  // Features that the map must have are placed before trees and rocks can take their ground.
  MapPlan plan("Embar Plateau", "A wide plain between wooded hills. Good ground for a first battle.", 256);
  const std::vector<Spot> starts = {{1024, 1024}, {3072, 3072}, {3072, 1024}, {1024, 3072}};
  const Spot lake{3760, 330};
  // 0 where the ground stays even: around the starts and along the ways between them.
  auto open = [&](float x, float z) {
    const Spot at{x, z};
    float way = 1e9f;
    for (const Spot& start : starts) {
      if (z > 300 && z < full - 300) way = std::min(way, std::abs(x - start.x));
      if (x > 300 && x < full - 300) way = std::min(way, std::abs(z - start.z));
    }
    // Either factor can hold the ground even: the result is 0 within 700 pixels of a start or 110
    // of a way, and 1 only beyond 880 and 300.
    return smooth(700, 880, nearest(starts, at)) * smooth(110, 300, way);
  };
  auto shore = [&](float x, float z) {
    const float angle = std::atan2(z - lake.z, x - lake.x);
    return distance({x, z}, lake) + 150 * (drifts(x / 260, z / 260, 3, 6) - 0.5f) + 20 * std::sin(2 * angle);
  };
  plan.land.sea_level = 40;
  plan.raise([&](float x, float z) {
    // open is 0 at the starts and ways, so there the land is flat at 62, away from the lake; hills
    // add up to 62 more.
    const float hills = smooth(0.4f, 0.72f, drifts(x / 620, z / 620, 3, 5)) * open(x, z);
    const float land = 62 + 62 * hills + 7 * (drifts(x / 260, z / 260, 2, 8) - 0.5f) * open(x, z);
    // mix blends colours, so the height travels in the red channel. It sinks to 6 in the lake's
    // middle, well under the sea level of 40, and is untouched from 420 pixels on.
    return mix({land, 0, 0}, {6, 0, 0}, 1 - smooth(150, 420, shore(x, z))).r;
  });
  // The old roads from start to start wind a little.
  auto road = [&starts](float x, float z) {
    // The road is straight in shifted coordinates. The noise changes faster along the road than
    // across it, which makes it bend sideways.
    const float east = x + 260 * (drifts(x / 900, z / 340, 2, 17) - 0.5f);
    const float south = z + 260 * (drifts(x / 340, z / 900, 2, 18) - 0.5f);
    float nearest = 1e9f;
    // Two starts suffice: their x and z give all four roads, which run 64 pixels past the
    // crossings.
    for (const Spot& start : {starts[0], starts[1]}) {
      if (z > 960 && z < full - 960) nearest = std::min(nearest, std::abs(east - start.x));
      if (x > 960 && x < full - 960) nearest = std::min(nearest, std::abs(south - start.z));
    }
    return 1 - smooth(16, 60, nearest);
  };
  // The rule holds plan and starts by reference, so it can be used only while this function runs;
  // add_to paints before it ends.
  plan.land.grounds = [&, road](float x, float z) {
    const float dry = drifts(x / 420, z / 420, 4, 15), worn = drifts(x / 300, z / 300, 4, 16);
    const float hill = smooth(70, 110, plan.land.height_at(x, z));
    Grounds g;
    g.grass = 1;
    g.meadow = 3 * smooth(0.42f, 0.66f, dry);
    // Where worn falls below 0.24 the road breaks off, whatever its weight.
    g.earth = 4 * smooth(0.62f, 0.7f, worn) + 1.5f * hill + 6 * road(x, z) * smooth(0.24f, 0.4f, worn);
    g.rock = 2.2f * smooth(0.5f, 1, hill) * smooth(0.4f, 0.6f, worn);
    return g;
  };
  const float ring = 740;  // just outside the free ground of a start
  for (const Spot& start : starts)
    for (const float angle : {0.9f, 2.2f, 4.0f, 5.4f})
      plan.place(game, "FXOre", {start.x + ring * std::cos(angle), start.z + ring * std::sin(angle)});
  // Two fields lie in the commander's first sight, clear of the ways to the other starts.
  for (const Spot& start : starts)
    for (const Spot& off : {Spot{200, -230}, Spot{-250, 190}})
      plan.place(game, "FXOre", {start.x + off.x, start.z + off.z});
  for (const Spot& vent : {Spot{2048, 1500}, Spot{2048, 2600}, Spot{400, 3900}, Spot{1500, 2048}, Spot{2600, 2048}})
    plan.place(game, "FXVent", vent);
  for (const Spot& wreck : {Spot{1980, 2120}, Spot{2120, 1960}, Spot{1890, 1900}})
    plan.place(game, "ARMFLASH_Wreck", wreck);
  for (const Spot& wreck : {Spot{2200, 2190}, Spot{2010, 2290}}) plan.place(game, "CORAK_Wreck", wreck);
  auto woods = [&](float x, float z) {
    if (open(x, z) < 0.9f || shore(x, z) < 470) return 0.0f;
    return 0.62f * smooth(0.5f, 0.64f, drifts(x / 280, z / 280, 3, 25));
  };
  // FXTree1 is listed twice, so it gets about two of three tries.
  plan.scatter(game, {"FXTree1", "FXTree1", "FXTree2"}, 34, 3, woods);
  plan.scatter(game, {"FXRock"}, 90, 4, [&](float x, float z) { return open(x, z) > 0.9f ? 0.12f : 0.0f; });
  plan.header.set("numplayers", "2, 4");
  plan.add_schema("Network 1", {starts[0], starts[1]});
  plan.add_schema("Network 2", starts);
  plan.add_to(game);
}

// Green islands with steep hills in a warm sea.
void add_hundred_reefs(Game& game) {
  MapPlan plan("Hundred Reefs", "Two islands, many reefs, and deep water between them.", 256);
  const std::vector<Spot> starts = {{980, 1080}, {3120, 3000}};
  const std::vector<Spot> hills = {{1290, 700}, {620, 760}, {2800, 3390}, {3470, 3330}};
  constexpr float sea = 70;
  plan.land.sea_level = static_cast<int>(sea);
  plan.raise([&](float x, float z) {
    const float wobble = 520 * (drifts(x / 420, z / 420, 4, 35) - 0.5f);
    const float island = 1 - smooth(520, 900, nearest(starts, {x, z}) + wobble);
    const float border = smooth(0, 260, std::min({x, z, full - x, full - z}));
    // The factors keep reefs off the map's rim and at least 880 pixels from a start, clear of the
    // islands' core.
    const float reefs =
        smooth(0.55f, 0.7f, drifts(x / 380, z / 380, 4, 36)) * border * smooth(880, 1050, nearest(starts, {x, z}));
    // Height runs from 16 in the deep to about 74 at a shelf of 0.42, just above the sea at 70,
    // and to 92 on full land.
    const float shelf = std::max(island, reefs);
    // Steep below the water, then a flat beach, then the land.
    float height = 16 + 58 * smooth(0.02f, 0.42f, shelf) + 18 * smooth(0.4f, 0.95f, shelf) +
                   14 * reefs * drifts(x / 150, z / 150, 2, 37);
    const float steep = 1 - smooth(95, 150, nearest(hills, {x, z}) + wobble * 0.2f);
    // Hills grow only out of dry land: the factor is 0 at sea level and 1 from 85, so 92 becomes
    // 154 on a summit.
    height += 62 * steep * smooth(sea, sea + 15, height);
    return height;
  });
  plan.land.grounds = [&](float x, float z) {
    const float height = plan.land.height_at(x, z), dry = drifts(x / 300, z / 300, 4, 45);
    Grounds g;
    g.grass = 1, g.meadow = 1.8f * smooth(0.5f, 0.62f, dry),
    g.earth = 1.6f * smooth(0.6f, 0.7f, drifts(x / 240, z / 240, 3, 46));
    g.sand = 3 * (1 - smooth(sea + 6, sea + 18, height));
    return g;
  };
  // Shared by trees, rocks and scattered ore: it asks for a height above 84, which is 14 over the
  // sea, and keeps 330 pixels around a start free.
  auto inland = [&](float x, float z) { return plan.land.height_at(x, z) > sea + 14 && nearest(starts, {x, z}) > 330; };
  for (const Spot& start : starts)
    for (const Spot& off : {Spot{230, 150}, Spot{-260, 130}, Spot{-60, 380}})
      plan.place(game, "FXOre", {start.x + off.x, start.z + off.z});
  for (const Spot& start : starts) plan.place(game, "FXVent", {start.x - 330, start.z + 330});
  plan.scatter(game, {"FXTree1", "FXTree2", "FXTree2"}, 34, 13, [&](float x, float z) {
    return inland(x, z) ? 0.6f * smooth(0.5f, 0.62f, drifts(x / 200, z / 200, 3, 47)) : 0.0f;
  });
  plan.scatter(game, {"FXRock"}, 80, 14, [&](float x, float z) { return inland(x, z) ? 0.14f : 0.0f; });
  // A density of 1 gives each square of 420 pixels a try, but just on land farther than 900 from
  // both starts.
  plan.scatter(game, {"FXOre"}, 420, 15, [&](float x, float z) {
    return inland(x, z) && nearest(starts, {x, z}) > 900 ? 1.0f : 0.0f;
  });
  plan.header.set("planet", "Archipelago");
  plan.header.set("tidalstrength", 25);
  // Replaces the DEFAULT that add_schema sets.
  plan.add_schema("Network 1", starts).set("aiprofile", "ISLANDS");
  plan.add_to(game);
}

}  // namespace

// The features that the maps name must already be in game, or placing them throws.
void add_maps(Game& game) {
  add_embar_plateau(game);
  add_hundred_reefs(game);
}

}  // namespace fixture
