// Open map: flat ground on which units take plots, without a match around it.
#pragma once

#include <vector>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/orders/map/spatial-state.h"

namespace zq::test {

// Counts the reports of changed and removed footprints so that tests can check how many came.
// Height refreshes are ignored.
struct QuietListener final : sim::spatial_state::Host {
  void refresh_plot_height_range(sim::spatial_state::PlotPair, sim::spatial_state::PlotPair) override {}
  void notify_footprint_changed(sim::spatial_state::PlotPair, sim::spatial_state::PlotPair) override { ++changes; }
  void notify_object_footprint_removed(sim::spatial_state::Unit&, u32) override { ++removals; }
  int changes = 0, removals = 0;
};

// Owns the unit records that the units in World point to. Resizing records or copying the map
// would leave pointers to the old storage; moving it, as a return does, keeps them valid.
struct OpenMap : sim::spatial_state::World {
  std::vector<zq::Unit> records;
};

inline OpenMap open_map(u32 side, u32 units = 8) {
  OpenMap world;
  world.width = world.height = side;
  world.plots.resize(side * side);
  for (auto& plot : world.plots) plot.height_high = plot.height_low = 50;
  world.units.resize(units);
  world.records.resize(units);
  for (u32 i = 0; i < units; ++i) {
    world.units[i].record = &world.records[i];
    world.records[i].index = static_cast<u16>(i);
  }
  sim::spatial_state::build_buckets(world);
  return world;
}

// Places a unit by its first plot and sets its position to the middle of its footprint. A plot is
// 16 wide, so x = 3 with size 2 gives 3 * 16 + 2 * 8 = 64. The limits for slope and depth are wide
// enough not to get in the way. The plots themselves are not marked here.
inline sim::spatial_state::Unit& stand(sim::spatial_state::World& world, u16 index, i16 x, i16 z, i16 size,
                                       bool mobile = true) {
  sim::spatial_state::Unit& unit = world.units[index];
  zq::Unit& record = *unit.record;
  record.footprint_x = x;
  record.footprint_z = z;
  record.footprint_width = record.footprint_depth = size;
  record.x = (x * 16 + size * 8) * whole;
  record.z = (z * 16 + size * 8) * whole;
  record.state_flags = unit_state::on_ground;
  unit.mobile = mobile;
  unit.bmcode = 1;
  unit.max_slope = unit.max_water_slope = 255;
  unit.max_water_depth = 10000;
  unit.min_water_depth = -10000;
  return unit;
}

}  // namespace zq::test
