// Goals on the ground: what is inside them, and how far the way there is.
#include "base/unwritten.h"
#include "sim/orders/ground-orders.h"

namespace zq::sim::ground_orders {

// Passes the name of the called goal function to unwritten, and builds or measures no goal itself.
// The makers return a Goal by value while install_goal takes a unique_ptr, so a caller has to move
// the result into one, as with std::make_unique, before installing it.
Goal make_goal(simulation_state::Order*, const unit_movement::Unit&, const FixedVec3&, i32) { unwritten("make_goal"); }
Goal make_ring_goal(simulation_state::Order*, const unit_movement::Unit&, const FixedVec3&, i32, i32) {
  unwritten("make_ring_goal");
}
// The four i16 arguments hold at most 32767; 40000 would arrive as -25536.
Goal make_outline_goal(simulation_state::Order*, const unit_movement::Unit&, i16, i16, i16, i16) {
  unwritten("make_outline_goal");
}
Goal make_build_goal(simulation_state::Order*, const unit_movement::Unit&, const FixedVec3&, i16, i16) {
  unwritten("make_build_goal");
}
bool goal_contains(const Goal&, i32, i32) { unwritten("goal_contains"); }
bool goal_contains_unit(const Goal&, const unit_movement::Unit&) { unwritten("goal_contains_unit"); }
i32 goal_cost(const Goal&, i32, i32) { unwritten("goal_cost"); }
FixedVec3 goal_position(const Goal&, const unit_movement::Unit&) { unwritten("goal_position"); }
// An optional keeps no distance apart from a distance of 0, so test it with has_value and not by
// comparing with 0.
std::optional<i32> goal_entry_distance(const Goal&, const unit_movement::Unit&, const FixedVec3&, i32) {
  unwritten("goal_entry_distance");
}

}  // namespace zq::sim::ground_orders
