// Where units of a kind can go.
#include <gmock/gmock.h>

#include <random>

#include "sim/orders/map-sampler.h"

namespace zq::sim {
namespace {

using test::MapSampler;
using test::open_map;
using test::OpenMap;
using test::QuietListener;
using test::stand;

// Rebuilding slides over the map; refreshing tests each place by itself.
TEST(MovementMap, RebuildsAsItRefreshes) {
  // The generator has a fixed seed, so every run gets the same scattered map. Of thirty draws, 0
  // marks a plot as blocking and 1 raises it to height 70, so about one plot in fifteen is
  // disturbed.
  OpenMap world = open_map(40);
  std::mt19937 chance(7);
  for (auto& plot : world.plots) {
    const u32 draw = chance() % 30;
    if (draw == 0) plot.blocking = 1;
    if (draw == 1) plot.height_high = 70;
  }
  for (const i16 size : {1, 2, 3}) {
    MapSampler sampler(world);
    sampler.limits.footprint_x = sampler.limits.footprint_z = size;
    ground_orders::MovementMap map(40, 40, size, size, sampler);
    map.rebuild();
    int seen[4] = {};
    // Stops short of the far edges: with size 3 the last x is 35, and that footprint ends on plot
    // 37 of 0 to 39.
    for (i32 z = 0; z < 40 - size - 1; ++z) {
      for (i32 x = 0; x < 40 - size - 1; ++x) {
        ASSERT_EQ(map.cell(x, z), sampler.classify_cell(x, z)) << x << ", " << z << " of " << size;
        ++seen[map.cell(x, z)];
      }
    }
    // Without this, a map that came out all one class would pass the comparison above. Class 2 may
    // be missing.
    EXPECT_TRUE(seen[0] && seen[1] && seen[3]);
  }
}

TEST(MovementMap, KeepsNothingBeyondItsEdges) {
  const OpenMap world = open_map(32);
  const MapSampler sampler(world);
  ground_orders::MovementMap map(32, 31, 2, 2, sampler);
  // Valid x ends at 31 and valid z at 30, so both writes are one past an edge. Looking at the
  // whole store afterwards also catches a write that strayed into another row.
  map.store(32, 0, 3);
  map.store(0, 31, 3);
  EXPECT_THAT(map.cells, testing::Each(0u));
  map.store(31, 30, 3);
  EXPECT_EQ(map.cell(31, 30), 3);
}

TEST(MovementMap, CountsUnitsThatStandAsObstacles) {
  OpenMap world = open_map(32);
  QuietListener listener;
  MapSampler sampler(world);
  ground_orders::MovementMap map(32, 32, 2, 2, sampler);
  world.tick = 100;
  ASSERT_EQ(spatial_state::register_unit(stand(world, 1, 10, 10, 2), world, listener), spatial_state::Error::none);
  const ground_orders::OccupancyRectangle searcher{20, 20, 2, 2};
  const ground_orders::OccupancyChange parked[] = {{{10, 10, 2, 2}, 100, 1}};
  // The threshold comes out of prepare_search and has to reach the sampler before the refresh,
  // which classifies with it.
  const auto search_at = [&](u32 tick) {
    u32 stamp = tick;
    map.prepare_search(searcher, stamp, parked, tick);
    EXPECT_EQ(stamp, tick);
    sampler.limits.stamp_threshold = map.threshold;
    map.refresh({10, 10, 2, 2});
    return map.cell(10, 10);
  };
  map.rebuild();
  // The unit has stood since tick 100. At 130, thirty ticks on, its place is still class 3; one
  // tick later it drops to 0.
  EXPECT_EQ(search_at(130), 3);
  EXPECT_EQ(search_at(131), 0);
}

}  // namespace
}  // namespace zq::sim
