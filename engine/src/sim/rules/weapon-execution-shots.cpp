// Shots: slots, plans, launches and striking back.
#include "base/unwritten.h"
#include "sim/rules/weapon-execution.h"

namespace zq::sim::weapon_execution {

// Each function here hands its own name to `unwritten`, and none reads an argument, draws from the
// random source or calls a hook. Slots, angles and units therefore stay as they were as far as
// these bodies go. Most of the functions promise a value, such as a launch, a plan or a distance,
// but hold no return statement. For them `unwritten` must not come back, since running off the end
// would be undefined behaviour.
i32 weapon_muzzle_offset(const Unit&, u32) { unwritten("weapon_muzzle_offset"); }
void set_weapon_muzzle_offset(Unit&, u32, i32) { unwritten("set_weapon_muzzle_offset"); }
// The definition is passed as a pointer and may be null by its type, while the slot is a reference
// and must exist.
void arm_weapon_slot(UnitWeapon&, const combat_state::WeaponSlot&, const combat_state::WeaponDefinition*) {
  unwritten("arm_weapon_slot");
}
void record_aim_result(UnitWeapon&, i32) { unwritten("record_aim_result"); }
Unit* slot_target_unit(const World&, const Unit&, u32) { unwritten("slot_target_unit"); }
void aim_slot_at_unit(Unit&, const Unit&, u32) { unwritten("aim_slot_at_unit"); }
void aim_slot_at_point(Unit&, const FixedVec3&, u32) { unwritten("aim_slot_at_point"); }
bool slot_reaches_unit(const World&, const Unit&, const Unit&, u32, const Rules&) { unwritten("slot_reaches_unit"); }
bool slot_reaches_point(const World&, const Unit&, const FixedVec3&, u32, const Rules&) {
  unwritten("slot_reaches_point");
}
i32 point_distance(const FixedVec3&, const FixedVec3&) { unwritten("point_distance"); }
Angles bearing_toward(const FixedVec3&, const FixedVec3&) { unwritten("bearing_toward"); }
bool lead_applies(const WeaponDef&, const Unit&, bool, const Rules&) { unwritten("lead_applies"); }
FixedVec3 veteran_lead_offset(const WeaponDef&, const FixedVec3&, const FixedVec3&, const FixedVec3&) {
  unwritten("veteran_lead_offset");
}
i32 launch_speed(const WeaponDef&) { unwritten("launch_speed"); }
FlightEnd auto_range_expiry_tick(const WeaponDef&, u32) { unwritten("auto_range_expiry_tick"); }
ProjectileLaunch launch_line_projectile(const WeaponDef&, const FixedVec3&, const FixedVec3&, u32) {
  unwritten("launch_line_projectile");
}
ProjectileLaunch launch_vertical_projectile(const WeaponDef&, u32) { unwritten("launch_vertical_projectile"); }
ProjectileLaunch launch_ballistic_projectile(const WeaponDef&, const UnitWeapon&, i32, const FixedVec3&,
                                             const FixedVec3&, u32) {
  unwritten("launch_ballistic_projectile");
}
ProjectileLaunch launch_dropped_projectile(const Unit&, i32) { unwritten("launch_dropped_projectile"); }
// The result is optional, so a caller has to test it before reading the launch. The other launch
// functions return theirs plainly.
std::optional<ProjectileLaunch> launch_turret_projectile(const WeaponDef&, const UnitWeapon&, i32, const FixedVec3&,
                                                         const FixedVec3&, u32) {
  unwritten("launch_turret_projectile");
}
// The unit's definition is a pointer and may be null by its type, here as in
// `apply_accuracy_spread`; the weapon's definition is a reference.
ShotPlan plan_weapon_shot(const WeaponDef&, const Unit&, const UnitDef*, u32, const FixedVec3&, const FixedVec3&, i32,
                          const World&, const RandomSource&, const Rules&) {
  unwritten("plan_weapon_shot");
}
ShotPlan plan_line_shot(const WeaponDef&, const Unit&, const FixedVec3&, const FixedVec3&, u32) {
  unwritten("plan_line_shot");
}
ShotPlan plan_vertical_launch_shot(const WeaponDef&, const Unit&, u32, const FixedVec3&, const FixedVec3&,
                                   const World&) {
  unwritten("plan_vertical_launch_shot");
}
Angles apply_accuracy_spread(const Unit&, const UnitDef*, const WeaponDef&, Angles, const RandomSource&, const Rules&) {
  unwritten("apply_accuracy_spread");
}
i32 find_interceptor_target(const World&, const Unit&, u32) { unwritten("find_interceptor_target"); }
i32 find_intercept_target_fired_by(const World&, const FixedVec3&, u16) { unwritten("find_intercept_target_fired_by"); }
BurstChild burst_child(const WeaponDef&, i32, i32, Angles, const FixedVec3&, u32, const RandomSource&) {
  unwritten("burst_child");
}
bool steer_projectile(Angles&, Angles, const WeaponDef&) { unwritten("steer_projectile"); }
FlightMode flight_mode(const WeaponDef&) { unwritten("flight_mode"); }
// The second unit is a pointer and may be null by its type, while the first must exist.
Retaliation retaliate(World&, Unit&, Unit*, const RetaliationHooks&) { unwritten("retaliate"); }

}  // namespace zq::sim::weapon_execution
