// Pad aim: where a thumb points, on a stick or a trackpad.
#pragma once

#include "ui/pad/pad-controls.h"

namespace zq::ui::pad_controls {

f32 stick_deflection(Vec2 stick);  // 0 in its dead zone, 1 near its rim
// One step along the axis on which it is pushed further; none below `least`.
Vec2 dominant_direction(Vec2 stick, f32 least);

// Wedges are counted clockwise from the top. A thumb on the line between two keeps to the one that it had.
class WedgeAim {
 public:
  explicit WedgeAim(u8 count) : count_(count < 1 ? u8{1} : count) {}
  std::optional<u8> aim(Vec2 thumb, f32 dead_radius);
  std::optional<u8> slot() const { return slot_; }
  void reset() { slot_.reset(); }

 private:
  u8 count_;
  std::optional<u8> slot_;
};

// A push of a stick counts once, until the stick has come back.
class FlickDetector {
 public:
  Vec2 update(Vec2 stick);  // its direction, else zero
  void reset() { armed_ = true; }

 private:
  bool armed_ = true;
};

}  // namespace zq::ui::pad_controls
