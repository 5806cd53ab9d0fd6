// Map sampler: what a unit of two plots finds on a map, for tests that drive over one.
#pragma once

#include "sim/open-map.h"
#include "sim/orders/routes/ground-search.h"

namespace zq::test {

struct MapSampler final : sim::ground_orders::MovementMapSampler {
  explicit MapSampler(const sim::spatial_state::World& map) : world(map) {
    limits.footprint_x = limits.footprint_z = 2;
    limits.max_slope = limits.max_water_slope = 30;
    limits.bad_slope = limits.bad_water_slope = 15;
    limits.max_water_depth = 10;
    limits.min_water_depth = -10000;
  }
  u8 classify_cell(i32 x, i32 z) const override {
    return sim::spatial_state::classify_movement_cell(limits, x, z, world);
  }
  u8 classify_plot(i32 x, i32 z) const override {
    return sim::spatial_state::classify_movement_plot(limits, x, z, world);
  }
  const sim::spatial_state::World& world;
  sim::spatial_state::CellClassifier limits;
};

}  // namespace zq::test
