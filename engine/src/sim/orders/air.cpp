// Air: goals, steering and flight.
#include "sim/orders/air.h"

#include "base/unwritten.h"

namespace zq::sim::air {

// Gives the air driver and goal functions in two kinds. Those that bind, initialise, set, track
// and update a driver have empty bodies, so they can be called in any order and leave the driver,
// the unit and the goal as they were. Functions that build, read or change a goal, and the flight
// arithmetic, pass their name to unwritten instead; unlinking a goal is the exception and does
// nothing.
void movement_driver_bind(AirDriver&, zq::Unit&) {}
void air_driver_init(AirDriver&, zq::Unit&) {}
void air_driver_init_local(AirDriver&, zq::Unit&) {}
void air_driver_init_mirrored(AirDriver&, zq::Unit&) {}
// The goal pointer is not kept, so the driver takes no ownership, and air_driver_has_goal still
// answers false after this call.
void air_driver_set_goal(AirDriver&, AirGoal*) {}
bool air_driver_has_goal(const AirDriver&) { return false; }
void air_driver_track_goal(AirDriver&, const AirHost&) {}
void air_driver_update(AirDriver&, const AirHost&, u8) {}
// The empty braces value-initialise the result, so a caller gets the target's default state and
// not indeterminate fields.
AirSteeringTarget air_driver_steering_target(const AirDriver&) { return {}; }
AirGoal air_goal_at_point(u32*, zq::Unit*, const FixedVec3&) { unwritten("air_goal_at_point"); }
AirGoal air_goal_follow_unit(const AirHost&, u32*, zq::Unit*, zq::Unit*) { unwritten("air_goal_follow_unit"); }
AirGoal air_goal_over_unit(u32*, zq::Unit*, zq::Unit*, i16) { unwritten("air_goal_over_unit"); }
AirGoal air_goal_facing_unit(u32*, zq::Unit*, zq::Unit*, const FixedVec3&) { unwritten("air_goal_facing_unit"); }
AirGoal air_goal_seek(u32*, zq::Unit*, const FixedVec3&, const FixedVec3&) { unwritten("air_goal_seek"); }
void air_goal_raise(AirGoal&, u32) { unwritten("air_goal_raise"); }
bool air_goal_position(const AirGoal&, const AirHost&, FixedVec3&) { unwritten("air_goal_position"); }
bool air_goal_heading(const AirGoal&, u16&) { unwritten("air_goal_heading"); }
bool air_goal_arrived(const AirGoal&, const AirHost&, const zq::Unit&) { unwritten("air_goal_arrived"); }
bool air_goal_is_tracking(const AirGoal&) { unwritten("air_goal_is_tracking"); }
void air_goal_set_altitude(AirGoal&, const AirHost&, i16) { unwritten("air_goal_set_altitude"); }
void air_goal_set_bearing(AirGoal&, u16) { unwritten("air_goal_set_bearing"); }
void air_goal_set_arrival_radius(AirGoal&, i16) { unwritten("air_goal_set_arrival_radius"); }
// Changes neither the goal nor the unit, so unlinking twice, or a goal that was not linked, makes
// no difference.
void air_goal_unlink(AirGoal&, const zq::Unit&) {}
i32 air_cruise_height(const AirHost&, const zq::Unit&) { unwritten("air_cruise_height"); }
i32 air_surface_height(const AirHost&, i32, i32) { unwritten("air_surface_height"); }
void air_flight_step(unit_movement::Unit&, unit_movement::Movement&, std::array<i32, 3>&, const AirSteeringTarget&,
                     const zq::UnitDef&, i32, bool, i16&) {
  unwritten("air_flight_step");
}
void air_attitude(unit_movement::Unit&, std::array<i32, 3>&, const std::array<i32, 3>&, i32, i32, i32, i16*) {
  unwritten("air_attitude");
}
f64 planar_length(f64, f64) { unwritten("planar_length"); }
void rotate_xz(i16, i32&, i32&) { unwritten("rotate_xz"); }

}  // namespace zq::sim::air
