/*
 * Turns thumb positions into a deflection, an axis step, a wedge or a single flick. The two
 * classes remember their last answer, so a thumb near a limit doesn't flutter.
 */
#include "ui/pad/pad-aim.h"

#include <algorithm>
#include <numbers>

namespace zq::ui::pad_controls {

f32 stick_deflection(Vec2 stick) { return std::clamp((stick.length() - 0.12f) / 0.83f, 0.0f, 1.0f); }

Vec2 dominant_direction(Vec2 stick, f32 least) {
  if (stick.length() < least) return {};
  if (std::abs(stick.x) >= std::abs(stick.y)) return {stick.x < 0 ? -1.0f : 1.0f, 0};
  return {0, stick.y < 0 ? -1.0f : 1.0f};
}

std::optional<u8> WedgeAim::aim(Vec2 thumb, f32 dead_radius) {
  constexpr f32 stickiness = 8;  // degrees
  if (!(thumb.length() > dead_radius)) return slot_ = std::nullopt;
  const f32 wedge = 360.0f / count_, angle = std::atan2(thumb.x, -thumb.y) * 180 / std::numbers::pi_v<f32> + 360;
  // With 8 wedges of 45 degrees, a held slot lasts until the thumb is more than 22.5 + 8 = 30.5
  // degrees from its centre.
  if (slot_ && std::abs(std::remainder(angle - *slot_ * wedge, 360.0f)) <= wedge / 2 + stickiness) return slot_;
  return slot_ = static_cast<u8>(static_cast<i32>(angle / wedge + 0.5f) % count_);
}

Vec2 FlickDetector::update(Vec2 stick) {
  const f32 further = std::max(std::abs(stick.x), std::abs(stick.y));
  if (further < 0.3f) armed_ = true;
  if (!armed_ || further < 0.7f) return {};
  armed_ = false;
  return dominant_direction(stick, 0);
}

}  // namespace zq::ui::pad_controls
