// Group shape: units that are sent together keep their places beside each other, drawn closer where they are far apart.
#pragma once

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::gameplay_input {

struct GroupCentre {  // whole world units
  i32 sum_x = 0, sum_z = 0, count = 0, min_x = 0, max_x = 0, min_z = 0, max_z = 0;
};

i32 add_to_group_centre(GroupCentre& centre, const Unit& unit);  // how many it has then
GroupCentre selection_centre(const World& world, const Unit* left_out);
FixedVec3 group_order_point(const GroupCentre& centre, const Unit& unit, const FixedVec3& point);

}  // namespace zq::sim::gameplay_input
