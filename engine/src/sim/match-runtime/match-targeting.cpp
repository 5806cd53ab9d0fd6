#include "base/unwritten.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/target-host.h"

namespace zq::sim::match_runtime {

simulation_state::Unit* Match::find_automatic_target(UnitView&) { unwritten("find_automatic_target"); }
simulation_state::Unit* Match::search_automatic_target(UnitView&, const combat_state::TargetSearchRequest&) {
  unwritten("search_automatic_target");
}
bool Match::weapon_can_reach(u16, u16, u32) { unwritten("weapon_can_reach"); }
bool Match::issue_automatic_attack(UnitView&, UnitView&) { unwritten("issue_automatic_attack"); }
bool Match::issue_attack(u16, u16, bool) { unwritten("issue_attack"); }
bool Match::issue_attack_command(u16, u16, bool, const FixedVec3*) { unwritten("issue_attack_command"); }
RuntimeOrder* Match::issue_attack_ground(u16, const FixedVec3&, bool) { unwritten("issue_attack_ground"); }
void Match::retarget_weapon_slot(Slot&, u32) { unwritten("retarget_weapon_slot"); }
void Match::sweep_weapon_targets(u8, bool) {}
void Match::refresh_strategic_state(u8) { unwritten("refresh_strategic_state"); }
bool TargetHost::unit_active(u32) { unwritten("unit_active"); }
const combat_state::TargetUnit* TargetHost::resolve(u32) { unwritten("resolve"); }
u32 TargetHost::random_bounded(u32) { unwritten("random_bounded"); }
u32 TargetHost::search_radius(const combat_state::TargetSource&, const combat_state::TargetSearchRequest&) {
  unwritten("search_radius");
}
std::span<const combat_state::TargetUnit> TargetHost::gather_nearby(u8, const FixedVec3&, u32) {
  unwritten("gather_nearby");
}
bool TargetHost::global_target_override() { unwritten("global_target_override"); }
u8 TargetHost::resolve_order(u8, const combat_state::AttackSource&, const combat_state::TargetUnit*, const FixedVec3*) {
  unwritten("resolve_order");
}
bool TargetHost::commit_orders(const combat_state::AttackSource&, std::span<const combat_state::AttackOrderRequest>) {
  unwritten("commit_orders");
}
bool TargetHost::weapon_can_reach(const combat_state::TargetUnit&, const combat_state::TargetUnit&, u32) {
  unwritten("weapon_can_reach");
}
void TargetHost::strategic_refresh(u8) { unwritten("strategic_refresh"); }

}  // namespace zq::sim::match_runtime
