// Allowed regions: where a fixture lets two pieces of one unit touch, such as a barrel in its sleeve.
#pragma once

#include "checks/motion/clearance/mesh-sample.h"
#include "checks/motion/motion-document.h"

namespace zq::app::motion_clearance {

// The fixture is read only as far as this contact leads; what is malformed there throws `std::runtime_error`.
bool region_allows(const Node& fixture, const MeshSample& a, u64 triangle_a, const MeshSample& b, u64 triangle_b);

}  // namespace zq::app::motion_clearance
