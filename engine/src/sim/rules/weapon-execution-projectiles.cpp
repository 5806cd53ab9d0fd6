// Projectiles: their table.
#include "base/unwritten.h"
#include "sim/rules/weapon-execution.h"

namespace zq::sim::weapon_execution {

// Apart from `cancel_burst_spawners`, each body hands its function's name to `unwritten` and
// leaves the world's projectiles as they are. The functions that promise a number, pointer or
// point have no return statement, so for them the call must not come back.
i32 projectile_number(const World&, const Projectile&) { unwritten("projectile_number"); }
const WeaponDef* projectile_weapon(const World&, const Projectile&) { unwritten("projectile_weapon"); }
Projectile* allocate_projectile(World&) { unwritten("allocate_projectile"); }
void init_projectile_record(World&, Projectile&, i32, const FixedVec3&, const FixedVec3*, i32, Unit*, u16) {
  unwritten("init_projectile_record");
}
Projectile* spawn_free_projectile(World&, i32, const FixedVec3&, const FixedVec3&) {
  unwritten("spawn_free_projectile");
}
void retire_projectile(World&, Projectile&) { unwritten("retire_projectile"); }
void compact_projectiles(World&) { unwritten("compact_projectiles"); }
// Returns at once and leaves the world unchanged, whatever number is passed.
void cancel_burst_spawners(World&, u32) {}
FixedVec3 projectile_aim_point(const World&, Projectile&, const SurfaceHeight&) { unwritten("projectile_aim_point"); }

}  // namespace zq::sim::weapon_execution
