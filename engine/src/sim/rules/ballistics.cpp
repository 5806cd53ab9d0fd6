// Ballistics: launch angles and reach.
#include "sim/rules/ballistics.h"

#include "base/unwritten.h"

namespace zq::sim::ballistics {

// Answers a gravity of zero, while the functions for launch angle, reach and turret aim each hand
// their own name to unwritten and read no argument.
u16 launch_pitch(const BallisticParameters&, i32, i32, i32) { unwritten("launch_pitch"); }
bool ballistic_feasible(const BallisticParameters&, const FixedVec3&, const FixedVec3&) {
  unwritten("ballistic_feasible");
}
bool weapon_can_reach(const WeaponReachParameters&, const ReachUnitGeometry&, const ReachUnitGeometry&, u8) {
  unwritten("weapon_can_reach");
}
bool fire_can_reach(const WeaponReachParameters&, const ReachUnitGeometry&, const FixedVec3&, u8) {
  unwritten("fire_can_reach");
}
TurretAim turret_aim_ballistic(const BallisticParameters&, const TurretAimGeometry&) {
  unwritten("turret_aim_ballistic");
}
TurretAim turret_aim_line_of_sight(const TurretAimGeometry&) { unwritten("turret_aim_line_of_sight"); }
TurretAim turret_aim(u32, const BallisticParameters&, const TurretAimGeometry&) { unwritten("turret_aim"); }
// Zero whatever the flag and the two numbers. Code that uses this must not divide by it, and
// adding it to a speed changes nothing.
i32 simulation_gravity(bool, i32, i32) { return 0; }

}  // namespace zq::sim::ballistics
