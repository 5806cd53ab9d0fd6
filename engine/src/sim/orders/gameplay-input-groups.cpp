// Groups: one command for many units, and the unit under the pointer.
#include "base/unwritten.h"
#include "sim/orders/gameplay-input.h"
#include "sim/orders/unit-movement.h"

namespace zq::sim::gameplay_input {

// Gives unwritten the name of the group or picking function that was called, and computes no
// centre, order or hit itself. These are free functions without state of their own, so whatever
// they work on has to come through their arguments.
i32 add_to_group_centre(GroupCentre&, const Unit&) { unwritten("add_to_group_centre"); }
GroupCentre selection_centre(const World&, const Unit*) { unwritten("selection_centre"); }
bool order_keeps_group_shape(UnitOrder) { unwritten("order_keeps_group_shape"); }
FixedVec3 group_order_point(const GroupCentre&, const Unit&, const FixedVec3&) { unwritten("group_order_point"); }
// The span is a window on the caller's storage and cannot grow, so the room for orders is fixed
// before the call.
u32 selection_orders(World&, OrderCommand, const OrderCursorHooks&, std::span<SelectionOrder>) {
  unwritten("selection_orders");
}
bool command_binds_cursor_unit(u8) { unwritten("command_binds_cursor_unit"); }
// The first two arguments have the same type, so swapping them compiles without a warning.
ScreenPoint project(const FixedVec3&, const FixedVec3&, const Camera&) { unwritten("project"); }
bool inside_clockwise(std::span<const ScreenPoint>, ScreenPoint) { unwritten("inside_clockwise"); }
bool hits_root_bounds(const PickUnit&, const Camera&, ScreenPoint) { unwritten("hits_root_bounds"); }
// Entries are u16 and end at 65535; an index of 65536 would be stored as 0.
std::vector<u16> hit_candidates(std::span<const PickUnit>, const Camera&, ScreenPoint) { unwritten("hit_candidates"); }
FixedVec3 terrain_intersection(const unit_movement::Terrain&, i32, i32, i32, i32) { unwritten("terrain_intersection"); }

}  // namespace zq::sim::gameplay_input
