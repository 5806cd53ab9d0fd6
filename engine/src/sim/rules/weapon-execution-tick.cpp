// Weapon tick: aim, pay, fire, reload.
#include "base/unwritten.h"
#include "sim/rules/weapon-execution.h"

namespace zq::sim::weapon_execution {

// Each body hands its function's name to `unwritten` and reads no argument. All promise a result
// without a return statement, so that call must not come back.
std::array<Outcome, 3> tick_weapons(UnitState&, Host&) { unwritten("tick_weapons"); }
FireMode select_fire_mode(u32, bool) { unwritten("select_fire_mode"); }
ProjectileRoute projectile_route(u32) { unwritten("projectile_route"); }
bool turret_within_tolerance(const TurretSlewInput&) { unwritten("turret_within_tolerance"); }
u16 reload_ticks_after_shot(u16, u16, i16, u32, const Rules&, u16) { unwritten("reload_ticks_after_shot"); }
BurstFire burst_fire_step(u16, u32, u32, u32) { unwritten("burst_fire_step"); }

}  // namespace zq::sim::weapon_execution
