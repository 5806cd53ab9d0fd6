// Scrolling by resting the pointer at an edge of the battlefield: slowly at first, then at full speed.
#pragma once

#include "base/numbers.h"

namespace zq::ui::hud {

struct EdgeScroll {
  i32 x = 0, y = 0;  // each -1, 0 or 1
  bool operator==(const EdgeScroll&) const = default;
};

struct EdgeScrollIntent {
  EdgeScroll direction;
  u64 started = 0, last = 0;  // nanoseconds
  bool active = false;
};

struct EdgeMotion {
  EdgeScroll direction;
  f64 distance = 0;  // canvas pixels
};

EdgeScroll edge_scroll(i32 x, i32 y, i32 width, i32 height, i32 margin);
// `speed` in canvas pixels a second.
EdgeMotion edge_scroll_motion(EdgeScrollIntent& intent, EdgeScroll direction, u64 now, f64 speed, bool enabled);
// Seconds at full speed that cover as much as the first `time` nanoseconds at an edge.
f64 edge_speed_integral(u64 time);

}  // namespace zq::ui::hud
