#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

scenario::ConditionHost Match::scenario_condition_host() { unwritten("scenario_condition_host"); }
void Match::scenario_unit_destroyed(Slot&, DeathKind) {}
void Match::scenario_unit_captured(Slot&) {}
void Match::disable_scenario() { unwritten("disable_scenario"); }
bool Match::move_unit_to_radius_met(scenario::Condition&) { unwritten("move_unit_to_radius_met"); }
void Match::configure_player_alliances(u8, const AllianceRow&) { unwritten("configure_player_alliances"); }
void Match::follow_player_alliances(u8) { unwritten("follow_player_alliances"); }
void Match::share_mapped_area(u8, u8) { unwritten("share_mapped_area"); }
void Match::configure_outcomes(u8, const AllianceRow&, bool, bool, bool) { unwritten("configure_outcomes"); }
void Match::advance_local_outcome() {}
bool Match::respawn_bound() const { unwritten("respawn_bound"); }
void Match::respawn_local_commander() { unwritten("respawn_local_commander"); }
FixedVec3 Match::respawn_site(u16) { unwritten("respawn_site"); }
bool Match::respawn_site_clear(u16, const FixedVec3&) { unwritten("respawn_site_clear"); }
void Match::become_watcher(PlayerSetupInfo&) { unwritten("become_watcher"); }
void Match::choose_continue_watching(bool) { unwritten("choose_continue_watching"); }

}  // namespace zq::sim::match_runtime
