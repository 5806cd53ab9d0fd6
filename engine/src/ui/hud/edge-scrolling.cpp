/*
 * Turns a pointer resting at an edge into distances to scroll. `edge_scroll` finds the direction,
 * and `edge_scroll_motion` is called with it again and again, keeping its state in the caller's
 * `intent`. Each call covers the difference between two values of `edge_speed_integral`, so the
 * total doesn't depend on how often it is called.
 */
#include "ui/hud/edge-scrolling.h"

#include <algorithm>
#include <cmath>

namespace zq::ui::hud {
namespace {

constexpr u64 waits_until = 180'000'000, full_speed_from = 540'000'000, longest_gap = 250'000'000;

}  // namespace

EdgeScroll edge_scroll(i32 x, i32 y, i32 width, i32 height, i32 margin) {
  if (x < 0 || y < 0 || x >= width || y >= height) return {};
  margin = std::max(margin, 1);
  const auto side = [margin](i32 place, i32 size) { return place < margin ? -1 : place >= size - margin ? 1 : 0; };
  return {side(x, width), side(y, height)};
}

f64 edge_speed_integral(u64 time) {
  if (time <= waits_until) return 0;
  if (time >= full_speed_from) return static_cast<f64>(time - full_speed_from) / 1e9 + 0.18;
  const f64 u = static_cast<f64>(time - waits_until) / static_cast<f64>(full_speed_from - waits_until);
  // The slope rises as 3u² - 2u³ from 0 to 1. At u = 1 the value is 0.18, where the line for full
  // speed takes over without a jump.
  return 0.36 * u * u * u * (1 - u / 2);
}

EdgeMotion edge_scroll_motion(EdgeScrollIntent& intent, EdgeScroll direction, u64 now, f64 speed, bool enabled) {
  if (!enabled || direction == EdgeScroll{} || !(speed > 0) || !std::isfinite(speed)) {
    intent = {};
    return {};
  }
  // `now < intent.last` comes first, as the unsigned difference would wrap around.
  if (intent.active && (now < intent.last || intent.started > intent.last || now - intent.last > longest_gap)) {
    intent = {};
    return {};
  }
  // A new direction has to wait from the beginning.
  if (!intent.active || intent.direction != direction) {
    intent = {direction, now, now, true};
    return {direction, 0};
  }
  const f64 covered =
      intent.last - intent.started < full_speed_from
          ? edge_speed_integral(now - intent.started) - edge_speed_integral(intent.last - intent.started)
          : static_cast<f64>(now - intent.last) / 1e9;
  intent.last = now;
  const bool diagonal = direction.x != 0 && direction.y != 0;
  return {direction, speed * covered * (diagonal ? 0.7071067811865476 : 1)};
}

}  // namespace zq::ui::hud
