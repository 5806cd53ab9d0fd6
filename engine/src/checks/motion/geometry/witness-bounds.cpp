/*
 * Finds upper bounds for the distance between two triangles by measuring between chosen points,
 * one on each, and keeping the smallest result. The public bounds build on one another: vertex
 * pairs first, then vertices against edges, edges against edges, and vertices against faces, so a
 * later one is never larger. The measuring is done by `witness_bound`, which rounds upwards and
 * throws on overflow. Edges or faces too degenerate to offer a point are passed over, since the
 * vertex pairs have already given a finite bound.
 */
#include "checks/motion/geometry/witness-bounds.h"

#include <stdexcept>

#include "checks/motion/geometry/triangle-contact.h"

// The points are chosen in plain arithmetic, but enclosed exactly: a poor choice makes a bound less tight, never wrong.
namespace zq::app::motion_clearance {
namespace {

// False for NaN too, so callers need no separate test before dividing.
bool positive_finite(double x) { return x > 0 && x < infinity; }

// Takes the farthest that two points within the enclosures can be apart. The square uses whichever
// end is larger in size: an interval from -3 to 2 counts as 9.
double witness_bound(const IntervalVector& p, const IntervalVector& q, const char* failure) {
  const IntervalVector d = difference(p, q);
  const auto square = [](Interval x) { return up(std::max(x.lo * x.lo, x.hi * x.hi)); };
  const double sum = up(up(square(d[0]) + square(d[1])) + square(d[2]));
  if (!std::isfinite(sum)) throw std::runtime_error(failure);
  return up(std::sqrt(sum));
}

// `share` must lie between 0 and 1, or the point leaves the edge and the bound no longer holds for
// the triangle. Both products are enclosed, since `1 - share` and `share * b[axis]` may each be
// rounded.
IntervalVector on_edge(const Point& a, const Point& b, double share) {
  IntervalVector point;
  for (int axis = 0; axis < 3; ++axis) point[axis] = a[axis] * around(1 - share) + around(share * b[axis]);
  return point;
}

double vertices_to_edges(const Triangle& from, const Triangle& to) {
  double best = infinity;
  for (const Point& p : from) {
    for (int j = 0; j < 3; ++j) {
      const Point &a = to[j], &b = to[(j + 1) % 3], edge = minus(b, a);
      if (!positive_finite(dot(edge, edge))) continue;
      // Drops the vertex square onto the edge's line and pulls it back to the nearer end: for an
      // edge from 0 to 4 and a vertex at 5 the share is 20 / 16 = 1.25, which becomes 1.
      const double share = std::clamp(dot(edge, minus(p, a)) / dot(edge, edge), 0.0, 1.0);
      if (!std::isfinite(share)) throw std::runtime_error("invalid motion edge witness");
      best = std::min(best, witness_bound(exactly(p), on_edge(a, b, share), "invalid motion edge distance bound"));
    }
  }
  return best;
}

// Solves for the foot of each vertex on the plane as `to[0] + u * e1 + v * e2`. With corners
// (0,0), (4,0), (0,4) and a vertex above (1,2), the denominator is 256, u is 64 / 256 = 0.25 and v
// is 128 / 256 = 0.5. A face without area returns infinity, which drops out of the caller's
// minimum.
double vertices_to_face(const Triangle& from, const Triangle& to) {
  const Point e1 = minus(to[1], to[0]), e2 = minus(to[2], to[0]);
  const double d11 = dot(e1, e1), d22 = dot(e2, e2), d12 = dot(e1, e2), denominator = d11 * d22 - d12 * d12;
  double best = infinity;
  if (!positive_finite(denominator)) return best;
  for (const Point& p : from) {
    const double r1 = dot(minus(p, to[0]), e1), r2 = dot(minus(p, to[0]), e2);
    const double u = std::clamp((d22 * r1 - r2 * d12) / denominator, 0.0, 1.0);
    if (!std::isfinite(u)) throw std::runtime_error("invalid motion face witness");
    // Keeping v at or below 1 - u holds the point inside the triangle, without which the bound
    // would be false. The inner maximum matters at u = 1, where rounding down could put the upper
    // limit below 0, and `std::clamp` does not allow that.
    const double v = std::clamp((d11 * r2 - r1 * d12) / denominator, 0.0, std::max(down(1 - u), 0.0));
    if (!std::isfinite(v)) throw std::runtime_error("invalid motion face witness");
    const Interval rest = around(1 - u) - Interval{v, v};
    IntervalVector point;
    for (int axis = 0; axis < 3; ++axis)
      point[axis] = to[0][axis] * rest + around(to[1][axis] * u) + around(to[2][axis] * v);
    best = std::min(best, witness_bound(exactly(p), point, "invalid motion face distance bound"));
  }
  return best;
}

}  // namespace

double vertex_distance_upper(const Triangle& t1, const Triangle& t2) {
  double best = infinity;
  for (const Point& p : t1) {
    for (const Point& q : t2)
      best = std::min(best, witness_bound(exactly(p), exactly(q), "invalid motion witness upper bound"));
  }
  return best;
}

double edge_witness_upper(const Triangle& t1, const Triangle& t2) {
  return std::min({vertex_distance_upper(t1, t2), vertices_to_edges(t1, t2), vertices_to_edges(t2, t1)});
}

double edge_pair_witness_upper(const Triangle& t1, const Triangle& t2) {
  double best = edge_witness_upper(t1, t2);
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      const Point &p0 = t1[i], &p1 = t1[(i + 1) % 3], &q0 = t2[j], &q1 = t2[(j + 1) % 3];
      const auto [s, t] = closest_parameters(p0, p1, q0, q1);
      // Skipping is enough here, because `best` already holds a bound from the vertices.
      if (!std::isfinite(s) || !std::isfinite(t)) continue;
      best = std::min(best,
                      witness_bound(on_edge(p0, p1, s), on_edge(q0, q1, t), "invalid motion edge-pair witness bound"));
    }
  }
  return best;
}

// An edge passing through the inside of a face is not among the pairs tried, so triangles that
// cross can still get a bound above 0.
double surface_witness_upper(const Triangle& t1, const Triangle& t2) {
  return std::min({edge_pair_witness_upper(t1, t2), vertices_to_face(t1, t2), vertices_to_face(t2, t1)});
}

// A box is convex, so with the three vertices inside it the whole triangle is inside.
bool contains(const Box& box, const Triangle& triangle) {
  for (const Point& vertex : triangle) {
    for (int axis = 0; axis < 3; ++axis) {
      if (vertex[axis] < box.lo[axis] || vertex[axis] > box.hi[axis]) return false;
    }
  }
  return true;
}

}  // namespace zq::app::motion_clearance
