// Target selection: whom a unit shoots at, and what types are worth.
#include "base/unwritten.h"
#include "sim/rules/combat-state.h"

namespace zq::sim::combat_state {

// Hands each function's own name to unwritten without reading an argument, so the output list of
// gather_sightings and the state given to strategic_refresh stay as the caller left them.
u32 select_automatic_target(const TargetSource&, const TargetSearchRequest&, TargetSearchHost&) {
  unwritten("select_automatic_target");
}
void gather_sightings(std::span<const u16>, std::span<const u16>, bool, const FixedVec3&, u32, IntelligenceHost&,
                      std::vector<TargetUnit>&) {
  unwritten("gather_sightings");
}
bool issue_attack_order(const AttackSource&, const TargetUnit&, bool, AttackHost&) { unwritten("issue_attack_order"); }
f32 energy_rate(f32, f32, f32, f32, f32) { unwritten("energy_rate"); }
// The span has a fixed extent, so a caller passes exactly weapon_slot_count summaries, as the
// weapons array of StrategicType holds.
i32 threat_score(bool, std::span<const WeaponSummary, weapon_slot_count>) { unwritten("threat_score"); }
i32 classify_type(const StrategicType&, const StrategicRefreshContext&) { unwritten("classify_type"); }
void strategic_refresh(StrategicRefreshState&, std::span<const StrategicType>, const StrategicRefreshContext&) {
  unwritten("strategic_refresh");
}

}  // namespace zq::sim::combat_state
