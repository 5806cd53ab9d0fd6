// Private: rotations in single precision, bit for bit as the solver of rigid bodies has them.
#pragma once

#include <cmath>

#include "sim/models/physics/rigid-dynamics.h"

namespace zq::sim::rigid_dynamics {

struct FloatVector {
  f32 x = 0, y = 0, z = 0;
};

struct FloatRotation {
  f32 x = 0, y = 0, z = 0, w = 1;
};

// Going through double leaves a single rounding, at the final cast, for values below 2^53;
// dividing by a power of two adds none.
inline f32 to_float(i64 value) { return static_cast<f32>(static_cast<f64>(value) / 65536.0); }
inline FloatVector to_float(const Vector& v) { return {to_float(v[0]), to_float(v[1]), to_float(v[2])}; }

inline void sine_cosine(f32 angle, f32& sine, f32& cosine) {
  f32 x = std::fabs(angle);
  // Counts the quarter turns nearest to the angle, leaving a remainder within an eighth of a turn
  // of zero, where the short polynomials below hold. An angle of 2 gives quadrant 1 and a
  // remainder of about 0.4292.
  const u32 quadrant = static_cast<u32>(static_cast<i32>(0.6366197723675814f * x + 0.5f));
  const f32 turns = static_cast<f32>(quadrant);
  // A quarter turn is subtracted in three pieces, largest first, because one f32 constant would
  // lose the low bits of the remainder. Regrouping this changes the result's last bits.
  x = ((x - turns * 1.5703125f) - turns * 0.0004837512969970703125f) - turns * 7.549789948768648e-8f;
  const f32 z = x * x;
  const f32 p =
      ((2.443315711809948e-5f * z - 1.388731625493765e-3f) * z + 4.166664568298827e-2f) * z * z - 0.5f * z + 1.0f;
  const f32 q = ((-1.9515295891e-4f * z + 8.3321608736e-3f) * z - 1.6666654611e-1f) * z * x + x;
  // `p` is the cosine of the remainder and `q` its sine; odd quadrants swap them and the signs
  // follow. For an angle of 2 the sine is p, about 0.909, and the cosine is -q, about -0.416. A
  // negative angle flips the sine alone.
  const bool odd = quadrant & 1, high = quadrant & 2;
  sine = odd ? p : q;
  cosine = odd ? q : p;
  if (std::signbit(angle) != high) sine = -sine;
  if (odd != high) cosine = -cosine;
}

inline f32 arc_cosine(f32 value) {
  constexpr f32 half_pi = 1.57079632679489661923f;
  // Rounding can leave a cosine a little above 1; capping it yields an angle of 0 rather than the
  // root of a negative number.
  const f32 a = std::fmin(std::fabs(value), 1.0f);
  const bool big = a > 0.5f;
  // The series is for the arc sine and is good for small input, so above 0.5 it runs on sqrt((1 -
  // a) / 2) and the result is doubled and taken from a quarter turn. For 0.8 that is 0.3162, whose
  // arc sine 0.3217 leads to 0.6435.
  f32 z = big ? 0.5f * (1.0f - a) : a * a;
  const f32 x = big ? std::sqrt(z) : a;
  z = ((((4.2163199048e-2f * z + 2.4181311049e-2f) * z + 4.5470025998e-2f) * z + 7.4953002686e-2f) * z +
       1.6666752422e-1f) *
          z * x +
      x;
  if (big) z = half_pi - (z + z);
  return half_pi - (std::signbit(value) ? -z : z);
}

inline f32 arc_tangent(f32 value) {
  constexpr f32 quarter_pi = 0.78539816339744830962f, eighth = 0.4142135623730950f, three_eighths = 2.414213562373095f;
  f32 x = std::fabs(value), y = 0;
  // Brings the argument near zero by taking off a quarter or an eighth of a turn, which `y` adds
  // back. The limits are the tangents of one and three eighths of pi. For 3 the series sees -1/3,
  // and 1.5708 - 0.3218 gives 1.2490.
  if (x > three_eighths) {
    x = -1.0f / x;
    y = 2 * quarter_pi;
  } else if (x > eighth) {
    x = (x - 1.0f) / (x + 1.0f);
    y = quarter_pi;
  }
  const f32 z = x * x;
  y += (((8.05374449538e-2f * z - 1.38776856032e-1f) * z + 1.99777106478e-1f) * z - 3.33329491539e-1f) * z * x + x;
  return std::signbit(value) ? -y : y;
}

// The axis must have length 1, or the rotation will not have it either. Half the angle goes in
// because a quaternion acts twice on a vector.
inline FloatRotation turn_about(const FloatVector& axis, f32 angle) {
  f32 sine, cosine;
  sine_cosine(0.5f * angle, sine, cosine);
  return {axis.x * sine, axis.y * sine, axis.z * sine, cosine};
}

// Applies `r` first and then `l`. The brackets fix the order of rounding and must stay as they are
// for the bits to match.
inline FloatRotation product(const FloatRotation& l, const FloatRotation& r) {
  return {(l.x * r.w + l.y * r.z) + (l.w * r.x - l.z * r.y), (l.y * r.w + l.z * r.x) + (l.w * r.y - l.x * r.z),
          (l.z * r.w + l.x * r.y) + (l.w * r.z - l.y * r.x), (l.w * r.w - l.z * r.z) - (l.x * r.x + l.y * r.y)};
}

inline FloatVector cross(const FloatVector& a, const FloatVector& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline f32 dot(const FloatVector& a, const FloatVector& b) { return (a.x * b.x + a.y * b.y) + a.z * b.z; }
inline FloatVector normalised(const FloatVector& v) {
  const f32 length = std::sqrt(dot(v, v));
  return {v.x / length, v.y / length, v.z / length};
}

// Works out p + 2 * (w * (u x p) + u x (u x p)), which is a rotation only for a `q` of unit
// length.
inline FloatVector rotated(const FloatRotation& q, const FloatVector& p) {
  const FloatVector u{q.x, q.y, q.z}, a = cross(u, p), b = cross(u, a);
  const FloatVector v{q.w * a.x + b.x, q.w * a.y + b.y, q.w * a.z + b.z};
  return {p.x + (v.x + v.x), p.y + (v.y + v.y), p.z + (v.z + v.z)};
}

inline f32 dot(const FloatRotation& a, const FloatRotation& b) {
  return (a.x * b.x + a.y * b.y) + (a.z * b.z + a.w * b.w);
}
inline FloatRotation normalised(const FloatRotation& q) {
  const f32 length = std::sqrt(dot(q, q));
  return {q.x / length, q.y / length, q.z / length, q.w / length};
}
// This is the inverse only while `q` has unit length.
inline FloatRotation conjugated(const FloatRotation& q) { return {-q.x, -q.y, -q.z, q.w}; }
inline FloatRotation to_float(const Quaternion& q) {
  // valid_rotation tolerates a small error in length, so it is removed here before any formula
  // that assumes a unit quaternion.
  return normalised(FloatRotation{to_float(q[0]), to_float(q[1]), to_float(q[2]), to_float(q[3])});
}

// The shorter way from `a` to `b`; straight ahead when they are close.
inline FloatRotation between(const FloatRotation& a, const FloatRotation& b, f32 share) {
  f32 cosine = dot(a, b), sign = 1, from = 1 - share, to = share;
  // A negative dot product means the long way round; negating `b` through `sign` names the same
  // rotation on the near side.
  if (cosine < 0) {
    cosine = -cosine;
    sign = -1;
  }
  // The weights are divided by the sine of the angle, which vanishes as the two meet, so close
  // rotations are blended linearly. Further apart, half of a one radian angle gives both weights
  // as 0.4794 / 0.8415, about 0.57.
  if (1.0f - cosine > 0.0001f) {
    const f32 angle = arc_cosine(cosine);
    f32 whole, unused;
    sine_cosine(angle, whole, unused);
    sine_cosine((1.0f - share) * angle, from, unused);
    sine_cosine(share * angle, to, unused);
    from /= whole;
    to = sign * to / whole;
  } else {
    to = sign * share;
  }
  // A linear blend falls slightly short of unit length, and rounding adds its own error, so the
  // result is rescaled.
  return normalised(
      FloatRotation{from * a.x + to * b.x, from * a.y + to * b.y, from * a.z + to * b.z, from * a.w + to * b.w});
}

// Halves go away from zero. Throws what the world's observations throw.
i64 to_fixed(f64 value);
bool valid_rotation(const Quaternion& rotation);

}  // namespace zq::sim::rigid_dynamics
