/*
 * Checks a cubic camera path against its schedule and speed bounds, then evaluates it at a tick.
 * Sampling repeats the whole validation first, so the later arithmetic can rely on a nonempty tick
 * range and finite input. Both steps share one rule for the turn, which makes the yaw speed that
 * was checked the one that is sampled.
 */
#include "checks/motion/camera-curve.h"

#include <cmath>
#include <numbers>
#include <stdexcept>

namespace zq::app {
namespace {

// Ceilings on the limits a curve may set for itself; a curve can ask for less, not more.
constexpr f64 fastest_travel = 0.5, fastest_turn = 0.01, farthest = 32768, least_bend = 1e-8;

void refuse_unless(bool condition, const char* message) {
  if (!condition) throw std::runtime_error(message);
}

// The remainder lies within half a turn either way, so yaw takes the short way round: from 3.0 to
// -3.0 the difference of -6.0 becomes about 0.283. A sampled yaw then ends near 3.283, the same
// heading as -3.0 but not the same number.
f64 short_turn(const HorizontalCameraCurve& curve) {
  return std::remainder(curve.last_yaw - curve.first_yaw, 2 * std::numbers::pi);
}

}  // namespace

f64 HorizontalCameraCurve::validate() const {
  // A NaN bound fails the first comparison and is refused with the zeros and negatives.
  const auto within = [](f64 bound, f64 most) { return bound > 0 && bound <= most; };
  refuse_unless(start_tick < end_tick && std::isfinite(first_yaw) && std::isfinite(last_yaw) &&
                    within(maximum_horizontal_speed_per_tick, fastest_travel) &&
                    within(maximum_yaw_speed_per_tick, fastest_turn),
                "invalid horizontal camera curve schedule");
  for (const auto& point : control_points)
    for (const f64 coordinate : point)
      refuse_unless(std::abs(coordinate) <= farthest, "invalid horizontal camera curve coordinate");

  // The subtraction is unsigned and would wrap if the ticks had not been checked for order above.
  const f64 ticks = end_tick - start_tick;
  struct Leg {
    f64 x, z;
  } legs[3];
  for (std::size_t k = 0; k < 3; ++k) {
    legs[k] = {control_points[k + 1][0] - control_points[k][0], control_points[k + 1][2] - control_points[k][2]};
    // The velocity of a cubic Bézier is three times a weighted average of its legs, so no point
    // moves faster than the longest leg allows. A leg of 1 over 6 ticks gives 0.5 per tick. Height
    // is left out.
    refuse_unless(3 * std::hypot(legs[k].x, legs[k].z) / ticks <= maximum_horizontal_speed_per_tick,
                  "horizontal camera curve speed exceeds bound");
  }
  // The cross product is near zero for parallel legs and for a leg of no length. All three pairs
  // are tried because an empty middle leg would hide a bend between the outer two.
  const auto bend = [](Leg a, Leg b) { return std::abs(a.x * b.z - a.z * b.x) > least_bend; };
  refuse_unless(bend(legs[0], legs[1]) || bend(legs[0], legs[2]) || bend(legs[1], legs[2]),
                "horizontal camera curve is straight");
  const f64 yaw_speed = std::abs(short_turn(*this)) / ticks;
  refuse_unless(yaw_speed <= maximum_yaw_speed_per_tick, "horizontal camera curve yaw speed exceeds bound");
  return yaw_speed;
}

CameraCurveSample HorizontalCameraCurve::sample(u32 tick) const {
  validate();
  refuse_unless(tick >= start_tick && tick <= end_tick, "horizontal camera curve tick outside schedule");
  const f64 t = static_cast<f64>(tick - start_tick) / (end_tick - start_tick), u = 1 - t;
  // The weights add up to 1; halfway they are 0.125, 0.375, 0.375 and 0.125. At the first and last
  // tick one weight is 1, which gives the end control points themselves.
  const f64 weights[] = {(u * u) * u, (u * (3 * u)) * t, ((3 * u) * t) * t, (t * t) * t};
  CameraCurveSample result{.yaw = static_cast<f32>(t * short_turn(*this) + first_yaw)};
  for (std::size_t axis = 0; axis < 3; ++axis) {
    f64 value = 0;
    for (std::size_t k = 0; k < 4; ++k) value += control_points[k][axis] * weights[k];
    refuse_unless(std::isfinite(value), "nonfinite horizontal camera curve sample");
    result.eye[axis] = static_cast<f32>(value);
  }
  return result;
}

}  // namespace zq::app
