/*
 * Takes the calls that damage, repair, kill and finish units, for the match, the tick host and the
 * health host nested in it. Only the health host does work of its own: it is built around one
 * match and one paying unit, fetches the rules, and gives out its two debit records.
 * `keep_repair_remainders` returns at once, and everything else hands its name to `unwritten`.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/health-host.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

void Match::keep_repair_remainders() {}
void Match::kill_unit(u16, DeathKind) { unwritten("kill_unit"); }
void Match::apply_kill(u16, const KillOutcome&, u16, u8) { unwritten("apply_kill"); }
void Match::link_built_unit(Slot&, Slot&) { unwritten("link_built_unit"); }
void Match::finish_unit(u16, u16) { unwritten("finish_unit"); }
void TickHost::apply_scaled_damage(zq::Unit&, i32, u32) { unwritten("apply_scaled_damage"); }
i16 TickHost::regenerate_health(zq::Unit&) { unwritten("regenerate_health"); }
// Passes the same text as `Match::kill_unit`, so the name alone does not tell which of the two was
// called.
void TickHost::kill_unit(zq::Unit&, u8) { unwritten("kill_unit"); }
void TickHost::scaled_damage(Slot*, Slot&, i32, u32) { unwritten("scaled_damage"); }
bool TickHost::nano_repair(Slot&, UnitView&) { unwritten("nano_repair"); }
void TickHost::destroy_player_units(u8) { unwritten("destroy_player_units"); }

// Members are set before the body runs, so `match` is ready when the rules are asked for. The
// rules are fetched once, as the host is built.
TickHost::HealthHost::HealthHost(Match& owner, zq::Unit& unit) : match(owner), payer(unit) {
  rules = match.rules_view();
}
bool TickHost::HealthHost::target_is_live(const unit_health::Unit&) { unwritten("target_is_live"); }
void TickHost::HealthHost::apply_health_event(unit_health::Unit&, const unit_health::Unit*,
                                              const unit_health::HealthEvent&) {
  unwritten("apply_health_event");
}
bool TickHost::HealthHost::target_owner_present(const unit_health::Unit&) { unwritten("target_owner_present"); }
u8 TickHost::HealthHost::target_owner_status(const unit_health::Unit&) { unwritten("target_owner_status"); }
u64 TickHost::HealthHost::source_owner_route(const unit_health::Unit&) { unwritten("source_owner_route"); }
u64 TickHost::HealthHost::fallback_route() { unwritten("fallback_route"); }
void TickHost::HealthHost::share_health_event(u64, const unit_health::HealthEvent&) { unwritten("share_health_event"); }
// The unit asked about is ignored: each call returns a reference to the same `energy`, so what one
// caller writes there the next one on this host sees. `metal_debit` works alike.
EconomyDebit& TickHost::HealthHost::energy_debit(const unit_health::Unit&) { return energy; }
EconomyDebit& TickHost::HealthHost::metal_debit(const unit_health::Unit&) { return metal; }
void TickHost::HealthHost::refund_metal(const unit_health::Unit&, f32) { unwritten("refund_metal"); }
void TickHost::HealthHost::complete_construction(unit_health::Unit&, unit_health::Unit&) {
  unwritten("complete_construction");
}
void TickHost::HealthHost::store() { unwritten("store"); }
// This and `health_unit` are free functions of the namespace, so they work without a health host.
unit_health::UnitType health_type(Match&, const unit_spawn::Slot&) { unwritten("health_type"); }
unit_health::Unit health_unit(const unit_spawn::Slot&, const unit_health::UnitType*) { unwritten("health_unit"); }

}  // namespace zq::sim::match_runtime
