// Navigation: asking for routes, keeping them, and steering along them.
#include "base/unwritten.h"
#include "sim/orders/ground-orders.h"

namespace zq::sim::ground_orders {

// Holds the calls through which orders set goals, take over routes and steer along them. Each body
// hands its own name to unwritten and touches none of its arguments, so no navigation state
// changes here. Those with a result have no return statement and so rely on unwritten not coming
// back. The attack adapter's set_goal reaches install_goal, with null to take a goal away.
void install_goal(UnitView&, Goal*, u32, Host&) { unwritten("install_goal"); }
u8 accept_path(UnitView&, std::span<const Waypoint>) { unwritten("accept_path"); }
u32 advance_path(Navigation&, u32) { unwritten("advance_path"); }
void tick_navigation(UnitView&, u32, Host&) { unwritten("tick_navigation"); }
bool search_ready(const Navigation&, u32) { unwritten("search_ready"); }
std::array<FixedVec3, 3> steering_points(const Navigation&) { unwritten("steering_points"); }
std::array<FixedVec3, 3> mirrored_steering_points(const MirroredNavigation&) { unwritten("mirrored_steering_points"); }
void snap_to_footprint_centre(FixedVec3&, i16, i16) { unwritten("snap_to_footprint_centre"); }
u32 move_ground(UnitView&, simulation_state::Order&, OrderState&, u32, u32, Host&) { unwritten("move_ground"); }
u32 standby(UnitView&, simulation_state::Order&, u32, Host&) { unwritten("standby"); }
SteeringIntent steering_intent(const unit_movement::Unit&, const unit_movement::Movement&, const Navigation&, i32) {
  unwritten("steering_intent");
}
// Both overloads hand over the same name, so that text doesn't tell which kind of navigation was
// passed. The same holds for the two steer_ground overloads.
SteeringIntent steering_intent(const unit_movement::Unit&, const unit_movement::Movement&, const MirroredNavigation&,
                               i32) {
  unwritten("steering_intent");
}
void steer_ground(unit_movement::Unit&, unit_movement::Movement&, const Navigation&, i32, i32, u8) {
  unwritten("steer_ground");
}
void steer_ground(unit_movement::Unit&, unit_movement::Movement&, const MirroredNavigation&, i32, i32, u8) {
  unwritten("steer_ground");
}
void set_mirrored_goal(MirroredNavigation&, Goal*) { unwritten("set_mirrored_goal"); }
std::vector<u32> future_navigation_words(const Navigation&, const MirroredNavigation&, bool) {
  unwritten("future_navigation_words");
}

}  // namespace zq::sim::ground_orders
