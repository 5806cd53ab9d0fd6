// Intervals: arithmetic whose ends are stepped outward, so that the exact result lies between them.
// The order of the additions is part of the results, which evidence files record to the last bit.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>

namespace zq::app::motion_clearance {

inline constexpr double infinity = std::numeric_limits<double>::infinity();

// As `std::nextafter` towards either infinity, without the call.
inline double up(double x) {
  if (!(x < infinity)) return x;
  if (x == 0) return std::numeric_limits<double>::denorm_min();
  return std::bit_cast<double>(std::bit_cast<std::int64_t>(x) + (x > 0 ? 1 : -1));
}
inline double down(double x) { return -up(-x); }
inline double toward_zero(double x) { return x > 0 ? down(x) : x < 0 ? up(x) : x; }

struct Interval {
  double lo = infinity, hi = -infinity;  // empty, to gather a hull in
};
using Point = std::array<double, 3>;
using Triangle = std::array<Point, 3>;
using IntervalVector = std::array<Interval, 3>;

struct Box {
  Point lo, hi;
};

inline Interval around(double rounded) { return {down(rounded), up(rounded)}; }
inline Interval operator+(Interval x, Interval y) { return {down(x.lo + y.lo), up(x.hi + y.hi)}; }
inline Interval operator-(Interval x, Interval y) { return {down(x.lo - y.hi), up(x.hi - y.lo)}; }
inline Interval operator*(double a, Interval y) {
  return {down(std::min(a * y.lo, a * y.hi)), up(std::max(a * y.lo, a * y.hi))};
}
inline Interval operator*(Interval x, Interval y) {
  const auto [least, most] = std::minmax({x.lo * y.lo, x.lo * y.hi, x.hi * y.lo, x.hi * y.hi});
  return {down(least), up(most)};
}
inline Interval hull(Interval x, Interval y) { return {std::min(x.lo, y.lo), std::max(x.hi, y.hi)}; }
inline bool finite(Interval x) { return std::isfinite(x.lo) && std::isfinite(x.hi); }
inline double gap(Interval i, Interval j) { return std::max(down(j.lo - i.hi), std::max(down(i.lo - j.hi), 0.0)); }

// Points, in plain arithmetic.
inline Point minus(const Point& a, const Point& b) { return {a[0] - b[0], a[1] - b[1], a[2] - b[2]}; }
inline double dot(const Point& a, const Point& b) { return a[2] * b[2] + (a[0] * b[0] + a[1] * b[1]); }
inline bool finite(const Point& p) { return std::isfinite(p[0]) && std::isfinite(p[1]) && std::isfinite(p[2]); }
inline bool finite(const Triangle& t) { return finite(t[0]) && finite(t[1]) && finite(t[2]); }

inline IntervalVector exactly(const Point& p) { return {{{p[0], p[0]}, {p[1], p[1]}, {p[2], p[2]}}}; }
inline IntervalVector difference(const IntervalVector& a, const IntervalVector& b) {
  return {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
}
inline IntervalVector difference(const Point& a, const Point& b) { return difference(exactly(a), exactly(b)); }
inline IntervalVector cross(const IntervalVector& a, const IntervalVector& b) {
  return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}
inline bool may_vanish(const IntervalVector& v) {
  return std::ranges::none_of(v, [](Interval x) { return x.lo > 0 || x.hi < 0; });
}

inline Interval projection(const Point& p, const IntervalVector& d) { return p[0] * d[0] + p[1] * d[1] + p[2] * d[2]; }
inline Interval projection(const Triangle& t, const IntervalVector& d) {
  return hull(hull(projection(t[0], d), projection(t[1], d)), projection(t[2], d));
}

// No vector inside is longer. Not finite when the squares overflow.
inline double length_upper(const IntervalVector& v) {
  double sum = 0;
  for (const Interval x : v) {
    const double most = std::isnan(x.hi) ? x.hi : std::max(std::abs(x.lo), std::abs(x.hi));
    sum = up(up(most * most) + sum);
  }
  return up(std::sqrt(sum));
}

// From each vertex to the next.
inline std::array<IntervalVector, 3> edges_of(const Triangle& t) {
  return {difference(t[1], t[0]), difference(t[2], t[1]), difference(t[0], t[2])};
}

}  // namespace zq::app::motion_clearance
