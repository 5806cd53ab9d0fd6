// Plots by their column and row.
#pragma once

#include "base/measures.h"
#include "sim/orders/map/spatial-state.h"

namespace zq::sim::spatial_state {

// Units are listed by buckets of 8 x 8 plots.
inline constexpr i32 plots_of_bucket_shift = 3, bucket_shift = plot_bits + plots_of_bucket_shift;

// None off the map.
template <class AnyWorld>
auto* find_plot(AnyWorld& world, i32 x, i32 z) {
  const bool there = x >= 0 && z >= 0 && x < static_cast<i32>(world.width) && z < static_cast<i32>(world.height);
  return there ? &world.plots[static_cast<std::size_t>(z) * world.width + static_cast<std::size_t>(x)] : nullptr;
}

}  // namespace zq::sim::spatial_state
