// Witness bounds: two triangles are never farther apart than any point of one is from any point of the other.
#pragma once

#include "checks/motion/geometry/intervals.h"

namespace zq::app::motion_clearance {

// Each tries more points than the one before. They throw `std::runtime_error` when a number overflows.
double vertex_distance_upper(const Triangle& t1, const Triangle& t2);
double edge_witness_upper(const Triangle& t1, const Triangle& t2);
double edge_pair_witness_upper(const Triangle& t1, const Triangle& t2);
double surface_witness_upper(const Triangle& t1, const Triangle& t2);

bool contains(const Box& box, const Triangle& triangle);  // its faces included

}  // namespace zq::app::motion_clearance
