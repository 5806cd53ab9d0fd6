// Projectiles in a match: shots that leave a unit, come from other machines, and fly.
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/weapon-execution.h"

namespace zq::sim::match_runtime {

void Match::update_projectiles() {}
void Match::place_shot(Projectile&, Slot&, u32, const weapon_execution::ProjectileLaunch&, const FixedVec3&,
                       const FixedVec3*, u16, i32, u16) {
  unwritten("place_shot");
}
void Match::run_fire_scripts(Slot&, u32, u16, const FixedVec3&) { unwritten("run_fire_scripts"); }
void Match::share_shot(const ShotEvent&) {}
void Match::apply_shot(const ShotEvent&) { unwritten("apply_shot"); }

}  // namespace zq::sim::match_runtime
