// Gameplay input: pointer commands, cursors and the order of one unit.
#include "sim/orders/gameplay-input.h"

#include "base/unwritten.h"
#include "sim/orders/unit-movement.h"

namespace zq::sim::gameplay_input {

// Reports the called input function to unwritten by name, and leaves the Game, World and Unit
// arguments as they were. Getters take a const Game and setters a mutable one, so the signature
// shows which calls may change the pointer's state. No body calls another, so a check such as
// can_repair_unit takes effect only where a caller asks for it.
OrderCommand pointer_command(const Game&) { unwritten("pointer_command"); }
void set_pointer_command(Game&, OrderCommand) { unwritten("set_pointer_command"); }
u8 pointer_flags(const Game&) { unwritten("pointer_flags"); }
void set_pointer_flags(Game&, u8) { unwritten("set_pointer_flags"); }
FixedVec3 pointer_position(const Game&) { unwritten("pointer_position"); }
void set_pointer_position(Game&, const FixedVec3&) { unwritten("set_pointer_position"); }
void set_pointer_area(Game&, bool, bool) { unwritten("set_pointer_area"); }
u8 right_press(Game&) { unwritten("right_press"); }
bool start_left_radar_scroll(Game&) { unwritten("start_left_radar_scroll"); }
bool start_radar_scroll(Game&, bool, bool) { unwritten("start_radar_scroll"); }
// Takes the same two flags as start_radar_scroll but a const Game, so a caller can ask without
// handing over write access.
bool can_start_radar_scroll(const Game&, bool, bool) { unwritten("can_start_radar_scroll"); }
bool end_radar_scroll(Game&, bool) { unwritten("end_radar_scroll"); }
bool unit_accepts_order(const World&, const Unit&) { unwritten("unit_accepts_order"); }
// Both units have the same type, so the compiler cannot catch swapped arguments; the same goes for
// the repair and load checks.
bool can_reclaim_unit(const World&, const Unit&, const Unit&) { unwritten("can_reclaim_unit"); }
bool can_repair_unit(const World&, const Unit&, const Unit&) { unwritten("can_repair_unit"); }
bool can_load_unit(const World&, const Unit&, const Unit&) { unwritten("can_load_unit"); }
const FeatureDef* feature_at_position(const World&, const FixedVec3&) { unwritten("feature_at_position"); }
// The first unit is a reference and must exist, while the second is a pointer and can be given as
// null.
OrderCursor order_cursor(World&, OrderCommand, Unit&, Unit*, const FixedVec3&, const OrderCursorHooks&) {
  unwritten("order_cursor");
}
OrderCursor selection_order_cursor(World&, OrderCommand, const OrderCursorHooks&) {
  unwritten("selection_order_cursor");
}
bool pointer_cursor(World&, const OrderCursorHooks&, OrderCursor&) { unwritten("pointer_cursor"); }
// The position is a pointer here and a reference in order_cursor, so only this signature lets a
// caller pass no position at all.
UnitOrder unit_order(World&, OrderCommand, Unit&, Unit*, const FixedVec3*, const OrderCursorHooks&) {
  unwritten("unit_order");
}
const char* unit_order_name(UnitOrder) { unwritten("unit_order_name"); }
u8 click_action(const World&, OrderCommand, OrderCursor) { unwritten("click_action"); }
// The caller's span sets the limit: one over an array of 8 has room for 8 pointers and no more.
u32 collect_selected_units(World&, std::span<Unit*>) { unwritten("collect_selected_units"); }

}  // namespace zq::sim::gameplay_input
