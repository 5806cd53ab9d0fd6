// Pointer models: how a trackpad, a gyroscope and a stick move the pointer. In pixels of the canvas and nanoseconds.
#pragma once

#include <span>

#include "ui/pad/pad-controls.h"

namespace zq::ui::pad_controls {

struct PointerStep {
  Vec2 delta = {};
  std::optional<Vec2> position = {};  // instead
  u8 ticks = 0;                       // that the thumb is to feel
};

// One tick for every 32 pixels of the pointer's way.
class TickCounter {
 public:
  u8 add(f32 distance);
  PointerStep step(Vec2 delta) { return {delta, {}, add(delta.length())}; }

 private:
  f32 remainder_ = 0;
};

// Points of a trackpad go from 0 to 1. The area keeps its proportions, in the trackpad's middle.
Vec2 pad_to_area(Vec2 point, const Area& area);

class PadPointer {
 public:
  void configure(const PadSettings& settings, Vec2 canvas, const Area& area);  // that an absolute trackpad stands for
  void touch_down(Vec2 point, u64 now);
  PointerStep touch_move(Vec2 point, u64 now);
  void touch_up(u64 now);
  void click(u64 now);           // pressing the trackpad, or letting go, must not move the pointer
  PointerStep advance(u64 now);  // a glide
  void stop();

  bool touched() const { return touched_; }
  Vec2 touch() const { return touch_; }
  bool gliding() const { return glide_at_.has_value(); }

 private:
  PointerStep relative_step(Vec2 delta, u64 elapsed);

  f32 gain_ = 0, acceleration_ = 1;
  bool glide_ = false, absolute_ = false;
  Area area_;
  bool touched_ = false;
  Vec2 touch_, last_;
  u64 touched_at_ = 0, last_at_ = 0, frozen_until_ = 0;
  Vec2 velocity_;  // in a second
  std::optional<Vec2> last_position_;
  std::optional<u64> glide_at_;
  TickCounter ticks_;
};

class GyroPointer {
 public:
  void configure(const PadSettings& settings, Vec2 canvas);
  PointerStep advance(f32 pitch_rate, f32 yaw_rate, bool active, u64 now);  // radians a second
  void reset() { last_at_.reset(); }

 private:
  f32 gain_ = 0;
  std::optional<u64> last_at_;
  TickCounter ticks_;
};

// Slows down near targets, and when the stick is let go settles on one that stands alone.
class StickCursor {
 public:
  void configure(const PadSettings& settings, f32 px_per_point);
  PointerStep advance(Vec2 stick, Vec2 pointer, std::span<const Vec2> targets, u64 now);
  void reset();
  bool easing() const { return ease_.has_value(); }

 private:
  struct Ease {
    Vec2 from, to;
    u64 start = 0;
  };
  f32 speed(Vec2 stick, u64 now);  // points a second
  std::optional<Vec2> lone_target(Vec2 pointer, std::span<const Vec2> targets) const;

  f32 scale_ = 1;
  bool magnetism_ = true, moving_ = false;
  std::optional<u64> last_at_, boost_since_;
  std::optional<Ease> ease_;
  TickCounter ticks_;
};

}  // namespace zq::ui::pad_controls
