/*
 * Answers the per-tick questions about modern dynamics as if no unit took part: binding fails, no
 * unit counts as bound, and shared physics reports itself off. Finishing a physical tick,
 * observing a unit and weapon recoil go to `unwritten` instead.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match-dynamics.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"

namespace zq::sim::match_runtime {

// The empty braces make false, which agrees with `modern_unit_bound`: no unit number is ever
// bound.
bool Match::bind_modern_unit(u16) { return {}; }
void Match::unbind_modern_unit(u16) {}
void Match::reset_modern_unit(u16) {}
bool Match::complete_physical_tick(TickHost&) { unwritten("complete_physical_tick"); }
bool Match::modern_unit_bound(u16) const { return {}; }
std::optional<ModernUnitObservation> Match::modern_unit_observation(u16) const { unwritten("modern_unit_observation"); }
bool Match::apply_modern_weapon_recoil(u16, u16, const WeaponDef&, const FixedVec3&, const FixedVec3&) {
  unwritten("apply_modern_weapon_recoil");
}
bool TickHost::shared_physics_enabled() { return {}; }
bool TickHost::complete_shared_physics() { return {}; }
bool TickHost::physical_height(zq::Unit&) { return {}; }

}  // namespace zq::sim::match_runtime
