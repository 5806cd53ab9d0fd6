// Menu repeat: a direction that is held moves on by itself.
#pragma once

#include <algorithm>

#include "base/numbers.h"

namespace zq::ui::pad_controls {

// Times are in milliseconds. `press` and `advance` answer how many steps are due.
struct MenuRepeat {
  static constexpr u64 first_wait = 400, next_wait = 120, most_steps = 4;
  bool active = false;
  u64 next_due = 0;

  u32 press(u64 now) {
    active = true;
    next_due = now + first_wait;
    return 1;
  }
  u32 advance(u64 now) {
    if (!active || now < next_due) return 0;
    const u64 steps = (now - next_due) / next_wait + 1;
    next_due += steps * next_wait;
    return static_cast<u32>(std::min(steps, most_steps));
  }
  void release() { active = false; }
};

}  // namespace zq::ui::pad_controls
