// Rigid dynamics: lengths, angles and rotations between the game and its bodies.
#include <algorithm>
#include <limits>
#include <stdexcept>

#include "base/exact/trigonometry.h"
#include "base/game-math.h"
#include "base/measures.h"
#include "sim/models/physics/rigid-dynamics-rotations.h"

namespace zq::sim::rigid_dynamics {

namespace {

// A full turn in radians, rounded to the nearest 1/65536, so 65536 angle units come out as exactly
// 411775.
constexpr i64 two_pi = 411775;  // 16.16
constexpr i64 least = std::numeric_limits<i32>::min(), most = std::numeric_limits<i32>::max();

i32 clamped(i64 value) { return static_cast<i32>(std::clamp(value, least, most)); }

// `value` * `scale`, kept to 32 bits.
bool too_far(i64 value, WorldScale scale, i32& answer) {
  // Compares against the limit divided by `scale`, so nothing is multiplied before the product is
  // known to fit. With a scale of 100 the highest value let through is 21474836; 21474837 answers
  // `most`. Callers rule out a scale of zero or less first, since it divides here.
  if (value > most / scale) {
    answer = most;
  } else if (value < -(-least / scale)) {
    answer = least;
  } else {
    return false;
  }
  return true;
}

Quaternion back(const FloatRotation& q) { return {to_fixed(q.x), to_fixed(q.y), to_fixed(q.z), to_fixed(q.w)}; }

i16 angle_of(f64 a, f64 b) {
  return static_cast<i16>(base::game_math::direction(clamped(to_fixed(a)), clamped(to_fixed(b))));
}

}  // namespace

i64 to_fixed(f64 value) {
  // NaN and infinity have to stop here, and the range test below has to come before the cast:
  // converting a double that does not fit an i64 is undefined.
  if (!std::isfinite(value)) throw std::runtime_error("Non-finite rigid-body state");
  const f64 scaled = value * 65536.0;
  if (std::fabs(scaled) >= 9223372036854775808.0) {
    throw std::runtime_error("Rigid-body observation exceeds fixed-point range");
  }
  return static_cast<i64>(scaled >= 0 ? scaled + 0.5 : scaled - 0.5);
}

// Each part is bounded first, so the sum of squares stays far below the i64 limit. The square may
// then stray about 1% from 65536 * 65536, which is about half a percent in length.
bool valid_rotation(const Quaternion& rotation) {
  i64 square = 0;
  for (const i64 part : rotation) {
    if (part < -65536 || part > 65536) return false;
    square += part * part;
  }
  return square >= 4252017623 && square <= 4337916968;
}

// --- Lengths and speeds ---

i64 world_to_metres(i32 length, WorldScale scale) { return scale > 0 ? length / scale : 0; }

i32 metres_to_world(i64 length, WorldScale scale) {
  i32 answer = 0;
  if (scale <= 0 || too_far(length, scale, answer)) return answer;
  return clamped(length * scale);
}

i64 world_velocity_to_si(i32 speed, WorldScale scale) { return scale > 0 ? i64{speed} * ticks_a_second / scale : 0; }

i32 si_velocity_to_world(i64 speed, WorldScale scale) {
  // Splitting the speed keeps the product from overflowing without losing the remainder. Were
  // there 50 ticks a second, speed 125 at scale 100 would give 2 * 100 + 25 * 100 / 50 = 250. The
  // remainder's share can still push the sum past 32 bits, hence the final clamp.
  const i64 whole = speed / ticks_a_second, rest = speed % ticks_a_second;
  i32 answer = 0;
  if (scale <= 0 || too_far(whole, scale, answer)) return answer;
  return clamped(whole * scale + rest * scale / ticks_a_second);
}

// --- Angles ---

i64 angle_word_to_radians(i32 angle) { return angle * two_pi / 65536; }

i32 radians_to_angle_word(i64 angle) {
  // The bounds are where the quotient leaves 32 bits: 32768 * 411775 = 13493043200 would give
  // 2147483648. Testing first also keeps the multiplication by 65536 from overflowing.
  if (angle > 13493043193) return most;
  if (angle < -13493043200) return least;
  return static_cast<i32>(angle * 65536 / two_pi);
}

Quaternion model_rotation(i16 z, i16 y, i16 x) {
  const auto radians = [](i16 word) { return static_cast<f32>(word * (2 * 3.14159265358979323846) / 65536.0); };
  // The rightmost turn acts first: z, then x, then y. The x angle is negated so that a positive
  // one raises the forward axis; model_angles relies on this order and sign.
  return back(product(product(turn_about({0, 1, 0}, radians(y)), turn_about({1, 0, 0}, -radians(x))),
                      turn_about({0, 0, 1}, radians(z))));
}

Quaternion orientation_from_angles(u16 heading, i16 x, i16 z) {
  return model_rotation(z, static_cast<i16>(heading), x);
}

std::array<i16, 3> model_angles(const Quaternion& rotation) {
  if (!valid_rotation(rotation)) return {};
  const FloatRotation q = to_float(rotation);
  // Undoes model_rotation by looking at where the axes land. The heights of `right` and `up` are
  // the sine and cosine of z, both scaled by the cosine of x, so their hypotenuse is that cosine.
  const FloatVector right = rotated(q, {1, 0, 0}), up = rotated(q, {0, 1, 0}), ahead = rotated(q, {0, 0, 1});
  const f64 level = base::game_math::hypotenuse(right.y, up.y);
  const bool upright = level > 1.0 / 32768;  // else pitched a quarter turn, where roll and heading are one
  const i16 z = upright ? angle_of(right.y, up.y) : i16{0};
  // With z taken as 0 in the pitched case, `right` stays horizontal and still shows the heading,
  // while `ahead` points straight up or down and cannot.
  const i16 y = upright ? angle_of(ahead.x, ahead.z) : angle_of(-right.z, right.x);
  return {z, y, angle_of(ahead.y, static_cast<f32>(level))};
}

// --- Rotations ---

Vector rotate_vector(const Quaternion& rotation, const Vector& vector) {
  if (!valid_rotation(rotation)) return {};
  const FloatVector v = rotated(to_float(rotation), to_float(vector));
  return {to_fixed(v.x), to_fixed(v.y), to_fixed(v.z)};
}

Quaternion multiply(const Quaternion& a, const Quaternion& b) {
  if (!valid_rotation(a) || !valid_rotation(b)) return identity_rotation;
  return back(product(to_float(a), to_float(b)));
}

Quaternion conjugate(const Quaternion& rotation) {
  return valid_rotation(rotation) ? back(conjugated(to_float(rotation))) : identity_rotation;
}

Quaternion orientation_slew(const Quaternion& from, const Quaternion& to, i64 step) {
  if (!valid_rotation(from)) return identity_rotation;
  if (!valid_rotation(to)) return from;
  const FloatRotation start = to_float(from), end = to_float(to);
  // A quaternion and its negative are the same rotation, so dropping the sign of w measures the
  // shorter way round.
  const f32 cosine = std::fabs(normalised(product(conjugated(start), end)).w);
  if (cosine >= 1) return to;
  const f32 angle = 2 * arc_cosine(cosine), reach = to_float(step);
  // Once the step covers what is left, `to` is returned as it was given, so repeated steps end
  // exactly on target instead of a rounding away. Otherwise the share is step over angle: a
  // quarter radian of a one radian gap gives 0.25.
  return reach >= angle ? to : back(between(start, end, reach / angle));
}

}  // namespace zq::sim::rigid_dynamics
