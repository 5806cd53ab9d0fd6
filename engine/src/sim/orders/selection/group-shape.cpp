/*
 * Sums up the selected units in a GroupCentre and gives a unit its own target point near the
 * ordered one. Units are added one by one with add_to_group_centre, directly or through
 * selection_centre, before group_order_point reads the sums. The centre and its bounds are in
 * whole world units, while unit positions and order points are 16.16.
 */
#include "sim/orders/selection/group-shape.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/measures.h"
#include "sim/orders/selection/selection-units.h"

namespace zq::sim::gameplay_input {

namespace {

// How far the offsets from the centre shrink, 16.16: a group of n units fits into a circle of 3000 n square units.
i32 group_scale(const GroupCentre& centre, i32 x, i32 z) {
  // The longer side from the middle, widened to i64 before subtracting so that the square can't
  // overflow an i32.
  const auto reach = [](i32 middle, i32 low, i32 high) -> u64 {
    const i64 side = std::max(std::abs(i64{high} - middle), std::abs(i64{low} - middle));
    return static_cast<u64>(side * side);
  };
  const u64 extent = reach(x, centre.min_x, centre.max_x) + reach(z, centre.min_z, centre.max_z);
  const u64 room = 3000 * static_cast<u64>(centre.count);
  // Shifting by 32 before the root leaves 16 fraction bits after it. Three units have room 9000;
  // reaches of 180 and 60 give extent 36000, so the ratio is 1/4 and the scale 32768, one half.
  // Taking the larger of extent and room as divisor keeps a compact group from being spread out.
  return static_cast<i32>(std::sqrt(static_cast<f64>((room << 32) / std::max(extent, room))));
}

}  // namespace

i32 add_to_group_centre(GroupCentre& centre, const Unit& unit) {
  const i32 x = unit.x >> 16, z = unit.z >> 16;
  const bool first = centre.count == 0;
  // The first unit sets the bounds, since the zeros they start with would stretch them to the
  // map's origin.
  centre.min_x = first ? x : std::min(centre.min_x, x);
  centre.max_x = first ? x : std::max(centre.max_x, x);
  centre.min_z = first ? z : std::min(centre.min_z, z);
  centre.max_z = first ? z : std::max(centre.max_z, z);
  centre.sum_x += x;
  centre.sum_z += z;
  return ++centre.count;
}

// A null `left_out` leaves nobody out, as no unit has that address.
GroupCentre selection_centre(const World& world, const Unit* left_out) {
  constexpr u32 member = unit_state::in_play | unit_state::selected;
  GroupCentre centre;
  for (const Unit& unit : selection::local_units(world)) {
    if (unit.type_index != 0 && &unit != left_out && (unit.state_flags & member) == member) {
      add_to_group_centre(centre, unit);
    }
  }
  return centre;
}

FixedVec3 group_order_point(const GroupCentre& centre, const Unit& unit, const FixedVec3& point) {
  if (centre.count == 0) return point;
  const i32 x = centre.sum_x / centre.count, z = centre.sum_z / centre.count, scale = group_scale(centre, x, z);
  // With scale 32768, a unit 40 units right of the centre goes 20 units right of the point. The
  // product of two 16.16 values needs i64.
  const auto beside = [&](i32 from, i32 place, i32 middle) {
    return static_cast<i32>(from + (i64{place} - i64{middle} * whole) * scale / whole);
  };
  return {beside(point.x, unit.x, x), point.y, beside(point.z, unit.z, z)};
}

}  // namespace zq::sim::gameplay_input
