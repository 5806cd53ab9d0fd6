/*
 * Decides whether two triangles are proved apart, and estimates how far. `intersection` looks for
 * a separating axis in interval arithmetic, so rounding cannot fake a `disjoint`.
 * `distance_estimate` takes that verdict and measures in plain arithmetic from corners to
 * triangles and between edges, so its result is an estimate and not a bound.
 */
#include "checks/motion/geometry/triangle-contact.h"

#include <stdexcept>

namespace zq::app::motion_clearance {
namespace {

Point along(const Point& from, const Point& way, double share) {
  return {from[0] + way[0] * share, from[1] + way[1] * share, from[2] + way[2] * share};
}

double distance_sq(const Point& a, const Point& b) { return dot(minus(a, b), minus(a, b)); }

// By the region of the triangle's plane that the point lies over: a corner, an edge or the face.
Point closest_point(const Point& p, const Triangle& triangle) {
  const auto& [a, b, c] = triangle;
  const Point ab = minus(b, a), ac = minus(c, a);
  const double d1 = dot(ab, minus(p, a)), d2 = dot(ac, minus(p, a));
  if (d1 <= 0 && d2 <= 0) return a;
  const double d3 = dot(ab, minus(p, b)), d4 = dot(ac, minus(p, b));
  if (d3 >= 0 && d4 <= d3) return b;
  const double vc = d1 * d4 - d3 * d2;
  // Over edge ab, by the share of its length: with ab = 4 along x and p above x = 1, d1 is 4 and
  // d3 is -12, so the share is 4 / 16 = 0.25.
  if (vc <= 0 && d1 >= 0 && d3 <= 0) return along(a, ab, d1 / (d1 - d3));
  const double d5 = dot(ab, minus(p, c)), d6 = dot(ac, minus(p, c));
  if (d6 >= 0 && d5 <= d6) return c;
  const double vb = d5 * d2 - d1 * d6;
  if (vb <= 0 && d2 >= 0 && d6 <= 0) return along(a, ac, d2 / (d2 - d6));
  const double va = d3 * d6 - d5 * d4;
  if (va <= 0 && d4 - d3 >= 0 && d5 - d6 >= 0) return along(b, minus(c, b), (d4 - d3) / ((d5 - d6) + (d4 - d3)));
  // A zero sum would leave no weights to divide by; the NaN makes the distance NaN, which
  // `distance_estimate` passes over.
  const double sum = (va + vb) + vc, whole = sum == 0 ? std::nan("") : sum;
  return along(along(a, ab, vb / whole), ac, vc / whole);
}

}  // namespace

bool separated(const Triangle& t1, const Triangle& t2, const IntervalVector& axis) {
  // On an axis that may be zero both projections may be 0, so it proves nothing.
  if (may_vanish(axis)) return false;
  const Interval i1 = projection(t1, axis), i2 = projection(t2, axis);
  // Strict, so touching is not separated: [0, 1] and [1, 2] fail, [0, 1] and [1.5, 2] pass.
  // Overflowed projections prove nothing either.
  return finite(i1) && finite(i2) && (i2.hi < i1.lo || i1.hi < i2.lo);
}

Contact intersection(const Triangle& t1, const Triangle& t2) {
  const auto e1 = edges_of(t1), e2 = edges_of(t2);
  const IntervalVector n1 = cross(e1[0], e1[1]), n2 = cross(e2[0], e2[1]);
  if (may_vanish(n1) || may_vanish(n2)) return Contact::degenerate;
  if (separated(t1, t2, n1) || separated(t1, t2, n2)) return Contact::disjoint;
  // For triangles in one plane, both normals and the edge-by-edge products all point along the
  // shared normal. Only an edge crossed with its own normal gives an axis within the plane. In all
  // 2 + 12 + 3 = 17 axes are tried.
  for (const IntervalVector& edge : e1) {
    for (const IntervalVector& other : {n1, e2[0], e2[1], e2[2]}) {
      if (separated(t1, t2, cross(edge, other))) return Contact::disjoint;
    }
  }
  for (const IntervalVector& edge : e2) {
    if (separated(t1, t2, cross(edge, n2))) return Contact::disjoint;
  }
  return Contact::possible;
}

double point_triangle_sq(const Point& p, const Triangle& triangle) {
  return distance_sq(p, closest_point(p, triangle));
}

std::array<double, 2> closest_parameters(const Point& p0, const Point& p1, const Point& q0, const Point& q1) {
  const auto within = [](double share) { return std::clamp(share, 0.0, 1.0); };
  const Point d1 = minus(p1, p0), d2 = minus(q1, q0), r = minus(p0, q0);
  const double a = dot(d1, d1), b = dot(d1, d2), c = dot(d1, r), e = dot(d2, d2), f = dot(d2, r);
  if (a == 0) return {0, e == 0 ? 0 : within(f / e)};
  if (e == 0) return {within(-c / a), 0};
  const double denominator = a * e - b * b;  // none for parallel ones
  // Parallel segments have no single closest pair, so s starts at 0 and t follows from it.
  const double s = denominator > 0 && denominator < infinity ? within((b * f - c * e) / denominator) : 0;
  const double t = (f + b * s) / e;
  // When t leaves 0 to 1 it is clamped, and s is computed anew for that end. From (0,0,0)-(4,0,0)
  // to (1,2,0)-(1,1,0), t is 2, so t becomes 1 and s is 4 / 16 = 0.25.
  if (t < 0) return {within(-c / a), 0};
  return t > 1 ? std::array{within((b - c) / a), 1.0} : std::array{s, t};
}

double segment_sq(const Point& p0, const Point& p1, const Point& q0, const Point& q1) {
  const auto [s, t] = closest_parameters(p0, p1, q0, q1);
  return distance_sq(along(p0, minus(p1, p0), s), along(q0, minus(q1, q0), t));
}

double distance_estimate(const Triangle& t1, const Triangle& t2, Contact contact) {
  // Both `possible` and `degenerate` count as distance 0, the cautious reading.
  if (contact != Contact::disjoint) return 0;
  double best = infinity;
  for (int i = 0; i < 3; ++i) {
    // `best` stands first, so a NaN never replaces it; if no finite distance turns up it stays
    // infinite and the check below throws.
    best = std::min({best, point_triangle_sq(t1[i], t2), point_triangle_sq(t2[i], t1)});
    for (int j = 0; j < 3; ++j) best = std::min(best, segment_sq(t1[i], t1[(i + 1) % 3], t2[j], t2[(j + 1) % 3]));
  }
  if (!std::isfinite(best)) throw std::runtime_error("invalid motion clearance estimate");
  return std::sqrt(best);
}

}  // namespace zq::app::motion_clearance
