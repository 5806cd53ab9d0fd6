// Raster comparison: how well the graphics card's picture of some models agrees with the processor's.
#pragma once

#include <array>
#include <span>

#include "base/numbers.h"

namespace zq::app::full {

// Pixels that either picture holds, by how they agree.
struct ModelRasterComparison {
  u64 drawn = 0;
  u64 same = 0;
  u64 texel_phase = 0;                      // each has the other's colour next door
  u64 edge_colour = 0;                      // of another colour, at the edge of a shape
  u64 far = 0;                              // of another colour inside both
  u64 near_coverage = 0, far_coverage = 0;  // only one holds it; the other holds a neighbour, or none
  u64 shadowed = 0;

  f64 far_share() const;           // of those that both hold
  f64 far_coverage_share() const;  // of all
};

struct ModelRasterBounds {
  f64 far_coverage_share = 0;
  u64 far_coverage = 0;  // so many always pass
  f64 far_share = 0;
};

struct ModelRasters {
  std::span<const u8> card;       // red, green, blue, alpha
  std::span<const u8> processor;  // red, green, blue
  i32 width = 0, height = 0;
  std::array<u8, 3> background{};  // of the processor's

  // Both false outside.
  bool card_holds(i32 x, i32 y) const;
  bool processor_holds(i32 x, i32 y) const;
  bool alone(i32 x, i32 y) const;  // one holds it, and the other nothing around it
};

ModelRasterComparison compare_model_rasters(const ModelRasters& rasters);
bool within_bounds(const ModelRasterComparison& comparison, const ModelRasterBounds& bounds);

}  // namespace zq::app::full
