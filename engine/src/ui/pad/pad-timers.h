// Pad timers: what becomes of a button by how far, how long and how often it is pressed. Times are in milliseconds.
#pragma once

#include "ui/pad/pad-controls.h"

namespace zq::ui::pad_controls {

// It takes more to press a trigger than to keep it down, so that it can't flutter.
class TriggerButton {
 public:
  bool update(f32 value) { return down_ = value >= (down_ ? 0.2f : 0.3f); }
  bool down() const { return down_; }

 private:
  bool down_ = false;
};

enum class HoldEvent : u8 { none, tap, hold, hold_release };

class HoldTimer {
 public:
  void press(u64 now);
  HoldEvent advance(u64 now, u32 hold_ms);  // `hold`, once
  HoldEvent release(u64 now, u32 hold_ms);
  void use() { used_ = down_; }  // it has served another button, and is neither tap nor hold any more
  void cancel() { *this = {}; }

  bool down() const { return down_; }
  f32 progress(u64 now, u32 hold_ms) const;  // 0 to 1

 private:
  bool down_ = false, holding_ = false, used_ = false;
  u64 pressed_at_ = 0;
};

class DoubleClick {
 public:
  u8 press(u64 now, Vec2 position, f32 px_per_point);  // 1 or 2

 private:
  std::optional<u64> last_at_;
  Vec2 last_position_;
};

}  // namespace zq::ui::pad_controls
