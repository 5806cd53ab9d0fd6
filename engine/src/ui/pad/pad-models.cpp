/*
 * Turns trackpad touches, gyroscope rates and stick positions into pointer steps, each with the
 * number of ticks to be felt on the way. Every model remembers when it last ran and scales its
 * step by the time since, so calls may come at uneven intervals. A trackpad touch goes through
 * `touch_down`, `touch_move` and `touch_up`, after which `advance` carries on the glide.
 */
#include "ui/pad/pad-models.h"

#include <algorithm>
#include <utility>

#include "base/enum-rows.h"
#include "ui/pad/pad-aim.h"

namespace zq::ui::pad_controls {
namespace {

// Times in this code are in nanoseconds.
constexpr u64 ms = 1'000'000;
constexpr f32 slowest_glide = 20;  // pixels a second

// After a stall the pointer doesn't jump.
f32 seconds_between(u64 earlier, u64 later) {
  // A `later` that isn't later gives 0, as the unsigned difference would wrap.
  return later > earlier ? static_cast<f32>(std::min(later - earlier, 100 * ms)) / 1e9f : 0;
}

// Also stores `now` for the next call. The first call has nothing to measure from and gives 0.
f32 seconds_since(std::optional<u64>& last, u64 now) {
  return seconds_between(std::exchange(last, now).value_or(now), now);
}

// At 100 percent a unit of the device is half of the canvas.
f32 gain_of(u32 percent, Vec2 canvas) { return static_cast<f32>(percent) / 100 * canvas.x / 2; }

}  // namespace

// Distance short of a tick is kept: 50 pixels give one tick and leave 18, and 20 more give another
// and leave 6. At the limit of 255 the rest is dropped.
u8 TickCounter::add(f32 distance) {
  constexpr f32 spacing = 32, most = 255;
  remainder_ += std::max(distance, 0.0f);
  const f32 ticks = std::min(std::floor(remainder_ / spacing), most);
  remainder_ = ticks < most ? remainder_ - ticks * spacing : 0;
  return static_cast<u8>(ticks);
}

// Both axes use the longer side, so a movement isn't stretched, and the shorter side is clamped.
// In an area of 200 x 100 a `y` of 0.25 is already the top edge: -0.25 * 200 + 50 = 0.
Vec2 pad_to_area(Vec2 point, const Area& area) {
  if (!(area.w > 0 && area.h > 0)) return {area.x, area.y};
  const f32 longer = std::max(area.w, area.h);
  const auto along = [longer](f32 at, f32 extent) {
    return std::clamp((at - 0.5f) * longer + extent / 2, 0.0f, extent);
  };
  return {area.x + along(point.x, area.w), area.y + along(point.y, area.h)};
}

// --- Trackpad ---

void PadPointer::configure(const PadSettings& settings, Vec2 canvas, const Area& area) {
  constexpr base::EnumRow<engine_settings::PointerAcceleration, f32> accelerations[] = {
      {engine_settings::PointerAcceleration::off, 1},
      {engine_settings::PointerAcceleration::low, 2.5f},
      {engine_settings::PointerAcceleration::high, 4}};
  static_assert(base::rows_in_order(accelerations));
  const bool absolute = settings.right_trackpad == engine_settings::RightTrackpad::absolute;
  gain_ = gain_of(std::clamp(settings.pointer_speed, lowest_pointer_speed, highest_pointer_speed), canvas);
  acceleration_ = base::said_of(accelerations, settings.acceleration);
  glide_ = settings.glide;
  if (!glide_ || absolute != absolute_) glide_at_.reset();
  // Otherwise the first absolute position after a change of mode would count ticks from an old
  // one.
  if (absolute != absolute_) last_position_.reset();
  absolute_ = absolute;
  area_ = area;
}

// Everything is measured anew from this point, so landing elsewhere on the pad neither moves a
// relative pointer nor ticks.
void PadPointer::touch_down(Vec2 point, u64 now) {
  touched_ = true;
  touch_ = last_ = point;
  touched_at_ = last_at_ = now;
  velocity_ = {};
  glide_at_.reset();
  last_position_.reset();
}

PointerStep PadPointer::touch_move(Vec2 point, u64 now) {
  if (!touched_) return {};
  touch_ = point;
  if (now < frozen_until_) {
    // The thumb is still followed while the pointer is frozen, so its movement is dropped and
    // doesn't come as a leap afterwards.
    last_ = point;
    last_at_ = now;
    velocity_ = {};
    return {.position = last_position_};
  }
  const Vec2 moved = point - last_;
  const bool jitter = now < touched_at_ + 20 * ms && moved.length() < 0.004f;  // of a thumb that is landing
  const u64 elapsed = now > last_at_ ? now - last_at_ : 0;
  // During jitter `last_` stays put, so small movements add up and count once they are large
  // enough or the 20 ms are over.
  if (!jitter) {
    last_ = point;
    last_at_ = now;
  }
  if (!absolute_) return jitter ? PointerStep{} : relative_step(moved, elapsed);
  const Vec2 position = pad_to_area(last_, area_);
  const Vec2 before = std::exchange(last_position_, position).value_or(position);
  return {{}, position, ticks_.add((position - before).length())};
}

PointerStep PadPointer::relative_step(Vec2 delta, u64 elapsed) {
  const f32 seconds = seconds_between(0, std::max(elapsed, ms));
  // Haste grows from 0 at 0.5 pad units a second to 1 at 3. With an acceleration of 2.5, a speed
  // of 1.75 gives a haste of 0.5 and a gain 1.75 times as high.
  const f32 haste = std::clamp((delta.length() / seconds - 0.5f) / 2.5f, 0.0f, 1.0f);
  const Vec2 way = delta * (gain_ * (1 + (acceleration_ - 1) * haste));
  velocity_ = way * (1 / seconds);
  return ticks_.step(way);
}

void PadPointer::touch_up(u64 now) {
  if (!std::exchange(touched_, false)) return;
  // A thumb that has sent no movement for over 50 ms before it lifts doesn't throw the pointer.
  if (glide_ && !absolute_ && now <= last_at_ + 50 * ms && velocity_.length() > slowest_glide) glide_at_ = now;
}

// Keeps the press from shifting the pointer: `touch_move` holds it for 40 ms.
void PadPointer::click(u64 now) { frozen_until_ = now + 40 * ms; }

PointerStep PadPointer::advance(u64 now) {
  constexpr f32 friction = 4;  // in a second
  if (!glide_at_ || now <= *glide_at_) return {};
  const f32 left = std::exp(-friction * seconds_since(glide_at_, now));
  // The exact distance under exponential friction, so the frame rate hardly matters. A glide that
  // starts at 400 pixels a second covers about (400 - 20) / 4 = 95 pixels.
  const Vec2 way = velocity_ * ((1 - left) / friction);
  velocity_ = velocity_ * left;
  if (velocity_.length() < slowest_glide) glide_at_.reset();
  return ticks_.step(way);
}

void PadPointer::stop() {
  touched_ = false;
  glide_at_.reset();
  frozen_until_ = 0;
  velocity_ = {};
  last_position_.reset();
  ticks_ = {};
}

// --- Gyroscope ---

void GyroPointer::configure(const PadSettings& settings, Vec2 canvas) {
  const bool off = settings.gyro == engine_settings::GyroPointer::off;
  gain_ = off ? 0 : gain_of(std::clamp(settings.gyro_speed, lowest_gyro_speed, highest_gyro_speed), canvas);
}

PointerStep GyroPointer::advance(f32 pitch_rate, f32 yaw_rate, bool active, u64 now) {
  // The clock runs on while inactive, else the first active step would include the pause.
  const f32 seconds = seconds_since(last_at_, now);
  return active ? ticks_.step(Vec2{-yaw_rate, -pitch_rate} * (gain_ * seconds)) : PointerStep{};
}

// --- Stick ---

void StickCursor::configure(const PadSettings& settings, f32 px_per_point) {
  scale_ = px_per_point > 0 ? px_per_point : 1;
  magnetism_ = settings.magnetism;
}

PointerStep StickCursor::advance(Vec2 stick, Vec2 pointer, std::span<const Vec2> targets, u64 now) {
  const f32 seconds = seconds_since(last_at_, now), points = speed(stick, now);
  // `moved` is the state of the previous call, so easing starts once, on the call where the stick
  // comes to rest.
  if (const bool moved = std::exchange(moving_, points > 0); moving_) {
    ease_.reset();
    const bool near = std::ranges::any_of(targets, [&](Vec2 at) { return (at - pointer).length() <= 24 * scale_; });
    // `points` above 0 means the stick is outside its dead zone, so its length can't be 0 here.
    return ticks_.step(stick * (points * (near ? 0.45f : 1) * scale_ * seconds / stick.length()));
  } else if (moved) {
    if (const auto target = lone_target(pointer, targets)) ease_ = Ease{pointer, *target, now};
  }
  if (!magnetism_ || targets.empty()) ease_.reset();
  if (!ease_) return {};
  const f32 done = std::min(1.0f, seconds_between(ease_->start, now) / 0.08f);
  const Vec2 to = ease_->from + (ease_->to - ease_->from) * done;
  if (done >= 1) ease_.reset();
  // Measured from where the pointer really is, so the last step ends on the target.
  return ticks_.step(to - pointer);
}

void StickCursor::reset() {
  moving_ = false;
  last_at_.reset();
  boost_since_.reset();
  ease_.reset();
  ticks_ = {};
}

// A stick that stays at its rim gets faster still.
f32 StickCursor::speed(Vec2 stick, u64 now) {
  // Keeps the time when the stick reached its rim. The `min` prevents the subtraction below from
  // wrapping if `now` goes back.
  boost_since_ = stick.length() >= 0.9f ? std::optional{std::min(boost_since_.value_or(now), now)} : std::nullopt;
  const f32 at_rim_ms = static_cast<f32>(now - boost_since_.value_or(now)) / ms;
  // Nothing is added for 400 ms, then it rises to 1.8 at 700 ms: from 1200 to 2160 points a
  // second.
  const f32 boost = 1 + 0.8f * std::clamp((at_rim_ms - 400) / 300, 0.0f, 1.0f);
  return std::pow(stick_deflection(stick), 2.2f) * 1200 * boost;
}

std::optional<Vec2> StickCursor::lone_target(Vec2 pointer, std::span<const Vec2> targets) const {
  const auto nearest = std::ranges::min_element(targets, {}, [pointer](Vec2 at) { return (at - pointer).length(); });
  if (nearest == targets.end() || (*nearest - pointer).length() > 16 * scale_) return {};
  const auto crowd = std::ranges::count_if(targets, [&](Vec2 at) { return (at - *nearest).length() <= 8 * scale_; });
  // The count includes the nearest target itself, so 1 means that no other lies within 8 points of
  // it.
  return crowd == 1 ? std::optional{*nearest} : std::nullopt;
}

}  // namespace zq::ui::pad_controls
