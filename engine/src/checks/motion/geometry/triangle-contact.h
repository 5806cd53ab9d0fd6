// Triangle contact: whether two triangles are proved apart, and about how far.
#pragma once

#include "checks/motion/geometry/intervals.h"

namespace zq::app::motion_clearance {

enum class Contact : std::uint8_t { disjoint, possible, degenerate };  // of the last nothing can be said

bool separated(const Triangle& t1, const Triangle& t2, const IntervalVector& axis);
Contact intersection(const Triangle& t1, const Triangle& t2);

// These are no bounds: they are rounded as it comes.
double distance_estimate(const Triangle& t1, const Triangle& t2, Contact contact);
double point_triangle_sq(const Point& p, const Triangle& triangle);
double segment_sq(const Point& p0, const Point& p1, const Point& q0, const Point& q1);

// Where two segments come closest, each from 0 to 1.
std::array<double, 2> closest_parameters(const Point& p0, const Point& p1, const Point& q0, const Point& q1);

}  // namespace zq::app::motion_clearance
