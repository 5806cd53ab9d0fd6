// Plots by their column and row.
#pragma once

#include "sim/orders/map/spatial-state.h"

namespace zq::sim::spatial_state {

// None off the map.
template <class AnyWorld>
auto* find_plot(AnyWorld& world, i32 x, i32 z) {
  const bool there = x >= 0 && z >= 0 && x < static_cast<i32>(world.width) && z < static_cast<i32>(world.height);
  return there ? &world.plots[static_cast<std::size_t>(z) * world.width + static_cast<std::size_t>(x)] : nullptr;
}

}  // namespace zq::sim::spatial_state
