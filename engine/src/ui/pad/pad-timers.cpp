/*
 * Tells taps, holds and double clicks apart by the times the caller passes in, which must come
 * from one clock.
 */
#include "ui/pad/pad-timers.h"

#include <algorithm>

namespace zq::ui::pad_controls {

void HoldTimer::press(u64 now) {
  cancel();
  down_ = true;
  pressed_at_ = now;
}

HoldEvent HoldTimer::advance(u64 now, u32 hold_ms) {
  if (!down_ || holding_ || used_ || now < pressed_at_ + hold_ms) return HoldEvent::none;
  holding_ = true;
  return HoldEvent::hold;
}

HoldEvent HoldTimer::release(u64 now, u32 hold_ms) {
  // Catches a hold that fell due since the last advance: pressed at 1000 with hold_ms 500, a
  // release at 1500 gives hold_release, not tap.
  advance(now, hold_ms);
  const HoldEvent event = holding_ ? HoldEvent::hold_release : down_ && !used_ ? HoldEvent::tap : HoldEvent::none;
  cancel();
  return event;
}

f32 HoldTimer::progress(u64 now, u32 hold_ms) const {
  if (!down_ || used_) return 0;
  if (holding_ || hold_ms == 0) return 1;
  return now <= pressed_at_ ? 0 : std::min(1.0f, static_cast<f32>(now - pressed_at_) / static_cast<f32>(hold_ms));
}

u8 DoubleClick::press(u64 now, Vec2 position, f32 px_per_point) {
  constexpr u64 longest_wait = 300;
  const f32 reach = 12 * (px_per_point > 0 ? px_per_point : 1);
  if (last_at_ && now >= *last_at_ && now - *last_at_ <= longest_wait &&
      (position - last_position_).length() <= reach) {
    // Forgets the pair, so a third quick press counts as 1 again.
    last_at_.reset();
    return 2;
  }
  last_at_ = now;
  last_position_ = position;
  return 1;
}

}  // namespace zq::ui::pad_controls
