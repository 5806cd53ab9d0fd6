#include <algorithm>

#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

scenario::ConditionHost Match::scenario_condition_host() { unwritten("scenario_condition_host"); }
void Match::scenario_unit_destroyed(Slot&, DeathKind) {}
void Match::scenario_unit_captured(Slot&) {}
void Match::disable_scenario() { scenario::disable(scenario); }
bool Match::move_unit_to_radius_met(scenario::Condition&) { unwritten("move_unit_to_radius_met"); }

void Match::configure_player_alliances(u8 player, const AllianceRow& row) {
  if (player >= player_count) return fault.raise("alliance owner outside player table");
  alliances[player] = {row, true};
  std::copy(row.begin(), row.end(), world.players[player].allies);
  if (outcome_settings.configured && player == outcome_view.local) {
    std::copy(row.begin(), row.end(), outcome_view.allied);
  }
}

void Match::follow_player_alliances(u8 player) {
  if (player >= player_count || !alliances[player].resolved) return;
  AllianceRow& row = alliances[player].row;
  for (u8 other = 0; other < player_count; ++other) {
    if (other != player) row[other] = world.players[player].allies[other];
  }
  if (outcome_settings.configured && player == outcome_view.local) {
    std::copy(row.begin(), row.end(), outcome_view.allied);
  }
}

void Match::share_mapped_area(u8 from, u8 to) {
  if (from < player_count && to < player_count) visibility_state::share_mapped_cells(sight_grid, from, to);
}

void Match::configure_outcomes(u8 player, const AllianceRow& row, bool defeat_applies, bool campaign,
                               bool multiplayer) {
  if (outcome_settings.configured) return fault.raise("outcome cadence already initialized");
  if (player >= player_count) return fault.raise("local outcome player outside table");
  outcome_view = {};
  outcome_view.local = player;
  outcome_settings.configured = true;
  outcome_settings.defeat_applies = defeat_applies;
  outcome_settings.campaign = campaign;
  outcome_settings.multiplayer = multiplayer;
  configure_player_alliances(player, row);
  world.local_player = player;
}

void Match::advance_local_outcome() {}
bool Match::respawn_bound() const { unwritten("respawn_bound"); }
void Match::respawn_local_commander() { unwritten("respawn_local_commander"); }
FixedVec3 Match::respawn_site(u16) { unwritten("respawn_site"); }
bool Match::respawn_site_clear(u16, const FixedVec3&) { unwritten("respawn_site_clear"); }
void Match::become_watcher(PlayerSetupInfo&) { unwritten("become_watcher"); }
void Match::choose_continue_watching(bool) { unwritten("choose_continue_watching"); }

}  // namespace zq::sim::match_runtime
