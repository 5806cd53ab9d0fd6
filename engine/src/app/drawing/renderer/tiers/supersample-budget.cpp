/*
 * Finds how many times larger the battlefield can be drawn in each direction before it is halved
 * down again. The asked factor is halved until both the texture limit and the pixels of all the
 * steps fit, and 1 is the fallback.
 */
#include "app/drawing/renderer/tiers/supersample-budget.h"

#include <algorithm>
#include <bit>

namespace zq::app::render_policy {
namespace {

constexpr u32 largest_factor = 16;

}  // namespace

u32 supersample_factor(u32 anti_aliasing) {
  // Anything but a power of two up to 16 means 1: so do 0 and 3, and 32 isn't lowered to 16.
  return std::has_single_bit(anti_aliasing) && anti_aliasing <= largest_factor ? anti_aliasing : 1;
}

u64 supersample_target_pixels(u32 width, u32 height, u32 factor) {
  // The steps go down to twice the size, and at least one is counted. For 100 by 100 at factor 4
  // that is 400 by 400 and 200 by 200, 200'000 pixels; factor 8 takes three pictures.
  const i32 halves = std::max(std::countr_zero(std::bit_ceil(factor)) - 1, 1);
  u64 pixels = 0;
  for (i32 i = 0; i <= halves; ++i) pixels += (u64{width} * factor >> i) * (u64{height} * factor >> i);
  return pixels;
}

u32 fit_supersample_factor(u32 asked, u32 width, u32 height, u64 pixel_budget, u32 texture_limit) {
  if (!width || !height) return 1;
  // 10 begins at 8, and 0 skips the loop and gives 1, which is returned without a look at the
  // budget or the limit.
  for (u32 factor = std::bit_floor(std::min(asked, largest_factor)); factor > 1; factor /= 2) {
    const bool within_limit = !texture_limit || u64{std::max(width, height)} * factor <= texture_limit;
    if (within_limit && supersample_target_pixels(width, height, factor) <= pixel_budget) return factor;
  }
  return 1;
}

}  // namespace zq::app::render_policy
