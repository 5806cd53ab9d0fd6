/*
 * Whole-number roots and distances, and the limits that the map and the picture set for views.
 */
#include "director/planning/camera/stage.h"

#include <bit>

namespace zq::media::director::planning {

u64 integer_sqrt(u64 n) {
  u64 root = 0;
  // Starts at the highest power of four within n; the `| 1` covers zero. For 10, the bits 4 and 1
  // both fit, giving 3, rounded down.
  for (u64 bit = u64{1} << ((std::bit_width(n | 1) - 1) & ~1); bit; bit >>= 2) {
    const bool fits = n >= root + bit;
    if (fits) n -= root + bit;
    root = (root >> 1) + (fits ? bit : 0);
  }
  return root;
}

i64 distance_squared(Point a, Point b) {
  const i64 dx = i64{a.x} - b.x, dy = i64{a.y} - b.y;
  return dx * dx + dy * dy;
}

i64 distance(Point a, Point b) { return static_cast<i64>(integer_sqrt(static_cast<u64>(distance_squared(a, b)))); }

Stage make_stage(const TimelineHeader& header, const PlannerSettings& settings) {
  Stage stage{std::max(settings.width, 1u), std::max(settings.height, 1u), std::max(header.map_width, 0),
              std::max(header.map_height, 0)};
  // The tallest view that fits the map both ways, but never below the smallest, as `clamp_planned`
  // needs its limits in order.
  stage.tallest = std::max<i64>(smallest_view_height,
                                std::min(stage.map_width * stage.output_height / stage.output_width, stage.map_height));
  return stage;
}

}  // namespace zq::media::director::planning
