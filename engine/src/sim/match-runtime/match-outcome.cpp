// Match: objectives, alliances, and how the match ends for the player on this machine.
#include <algorithm>
#include <string>
#include <string_view>

#include "base/measures.h"
#include "data/definitions/units.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/orders/selection/gameplay-input.h"
#include "sim/orders/units/unit-spawn.h"
#include "sim/rules/scenario/player-setups.h"

namespace zq::sim::match_runtime {

namespace {

constexpr u16 abandoned = 0x8000;  // of the outcome's flags

Match& match_of(void* user) { return *static_cast<Match*>(user); }

scenario::UnitStatus status_of(const zq::World& world, const zq::Unit& unit) {
  scenario::UnitStatus status;
  status.type = static_cast<i16>(unit.type_index);
  status.state = static_cast<u8>(unit.state_flags);
  status.build_remaining = unit.build_remaining;
  status.action_timer = unit.action_timer;
  const zq::Unit* const carrier = unit_of(world, unit.carried_by);
  status.has_carrier = carrier != nullptr;
  if (carrier) status.carrier_state = static_cast<u8>(carrier->state_flags >> 24);
  return status;
}

// Without a person left in it a match between machines ends, though its computers could go on.
bool is_abandoned(const Match& match) {
  return match.outcome_settings.multiplayer && match.world.commander_rule != scenario::commander_deathmatch &&
         scenario::connected_participants(match.world) == 0;
}

}  // namespace

// --- Objectives ---

scenario::ConditionHost Match::scenario_condition_host() {
  scenario::ConditionHost host;
  host.context = this;
  host.condition_met = [](void* user) {
    const ScenarioHooks& hooks = match_of(user).scenario_hooks;
    if (hooks.condition_met) hooks.condition_met(hooks.user, "Victory Condition");
  };
  host.unit_is_mobile = [](void* user, const zq::Unit& unit) {
    return match_of(user).ground_runtimes.at(unit.index) != nullptr;
  };
  host.move_unit_to_radius_met = [](void* user, scenario::Condition& condition) {
    return match_of(user).move_unit_to_radius_met(condition);
  };
  return host;
}

void Match::scenario_unit_destroyed(Slot& slot, DeathKind kind) {
  if (kind == DeathKind::capture && scenario.rules_version == 2) return;
  scenario::dispatch(scenario, scenario::Event::unit_destroyed, world, slot.legacy, scenario_condition_host());
}

void Match::scenario_unit_captured(Slot& slot) {
  scenario::dispatch(scenario, scenario::Event::unit_captured, world, slot.legacy, scenario_condition_host());
}

void Match::disable_scenario() { scenario::disable(scenario); }

bool Match::move_unit_to_radius_met(scenario::Condition& condition) {
  if (condition.point_y == scenario::unresolved_point) {
    const FixedVec3 ground = gameplay_input::terrain_intersection(terrain, condition.point_x, condition.point_z,
                                                                  world.map_width, world.map_height);
    condition.point_x = ground.x;
    condition.point_y = ground.y;
    condition.point_z = ground.z;
  }
  struct Search {
    Match& match;
    scenario::Condition& condition;
    scenario::ConditionHost host;
  } search{*this, condition, scenario_condition_host()};
  const auto visit = [](void* user, Slot& slot, i32) {
    const Search& search = *static_cast<const Search*>(user);
    scenario::move_unit_to_radius_unit(search.condition, search.match.world, slot.legacy, search.host);
  };
  for_each_unit_in_radius({condition.point_x, condition.point_y, condition.point_z}, condition.radius, visit, &search);
  return scenario::condition_result(condition);
}

// --- Alliances ---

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

// --- Victory and defeat ---

void Match::advance_local_outcome() {
  if (outcome_settings.finished || !outcome_settings.configured) return;
  if (is_abandoned(*this)) {
    // Who fell shortly before the last person sees him fall, too: his own countdown gives way to that of all.
    if (!(outcome_state.flags & abandoned)) outcome_state.countdown = -1;
    outcome_state.flags |= abandoned;
    outcome = std::max(outcome, static_cast<i32>(scenario::advance_abandoned_outcome(outcome_state, false, 0)));
    return;
  }
  for (u8 p = 0; p < player_count; ++p) outcome_view.unit_counts[p] = world.players[p].units_owned;
  outcome_view.units.clear();
  for (const zq::Unit& unit : player_units(world, world.players[0])) {
    if (unit.type_index != 0) outcome_view.units.push_back(status_of(world, unit));
  }

  const bool campaign = outcome_settings.campaign;
  const scenario::GameKind kind = campaign                       ? scenario::GameKind::campaign
                                  : outcome_settings.multiplayer ? scenario::GameKind::multiplayer
                                                                 : scenario::GameKind::skirmish;
  const scenario::ConditionHost host = scenario_condition_host();
  const scenario::QueryContext query{world, outcome_view, static_cast<u32>(world.game_tick), host};
  const bool victory = scenario::victory_check(scenario, kind, query);
  const bool defeat = !(campaign && victory) && scenario::defeat_check(scenario, kind, query);

  const u8 local = outcome_view.local;
  const zq::Player& player = world.players[local];
  const bool has_setup = scenario::setup_of(world, player) != nullptr;
  const bool stays = outcome_settings.host_watch && scenario::host_player_index(world) == local;
  const bool watch = has_setup && outcome_settings.multiplayer && (stays || scenario::defeated_player_watches(world));
  const bool defeat_counts = outcome_settings.defeat_applies && !scenario::watches(world, player);
  const auto answer =
      scenario::advance_outcome(outcome_state, campaign, victory, defeat, defeat_counts, respawn_bound(), watch);
  if (answer == scenario::Outcome::respawn) {
    respawn_local_commander();
  } else if (answer == scenario::Outcome::watch) {
    become_watcher(world.setups[player.setup_index - 1]);
  } else if (answer != scenario::Outcome::none) {
    outcome = static_cast<i32>(answer);
  }
}

// --- Deathmatch ---

bool Match::respawn_bound() const {
  return world.commander_rule == scenario::commander_deathmatch &&
         !scenario::commander_of(world, outcome_view.local).empty();
}

void Match::respawn_local_commander() {
  constexpr std::size_t longest_name = 148;
  constexpr i32 hundreds = 100;
  const u8 local = outcome_view.local;
  const std::string_view name = scenario::commander_of(world, local);
  const u16 type = data::defs::unit_defs_type_id(world.unit_defs, world.unit_def_count, name);
  if (type == 0) return fault.raise("side commander is not in the unit catalog", name.substr(0, longest_name));

  const FixedVec3 site = respawn_site(type);
  unit_spawn::Request request;
  request.player = local;
  request.type = type;
  request.x = site.x;
  request.y = site.y;
  request.z = site.z;
  request.finished = true;
  Slot* const slot = create(request);
  if (!slot) return fault.raise("the deathmatch commander could not be created");

  const u8 host = scenario::host_player_index(world);
  const PlayerSetupInfo* const setup = scenario::setup_of(world, world.players[host]);
  const i32 metal = setup ? setup->metal * hundreds : 0, energy = setup ? setup->energy * hundreds : 0;
  unit_spawn::grant_start_storage(world.players[local], metal, energy);
  credit_energy(slot->legacy, static_cast<f32>(energy));
  credit_metal(slot->legacy, static_cast<f32>(metal));
  reset_sight_buffers(true);
  if (respawn_hooks.respawned) respawn_hooks.respawned(respawn_hooks.user);
  if (respawn_hooks.view_changed) respawn_hooks.view_changed(respawn_hooks.user);
}

FixedVec3 Match::respawn_site(u16 type) {
  constexpr int most_draws = 9999;
  const auto draw = [&](i32 size) {
    const i32 margin = size / 10;
    return (margin + static_cast<i32>(random.bounded(static_cast<u32>(size - 2 * margin)))) * whole;
  };
  FixedVec3 site;
  for (int i = 0; i < most_draws; ++i) {
    site.x = draw(world.width_cells * plot_size);
    site.z = draw(world.height_cells * plot_size);
    if (respawn_site_clear(type, site)) break;
  }
  return site;
}

bool Match::respawn_site_clear(u16 type, const FixedVec3& point) {
  // Room to all sides: a sixteenth of the map.
  const i32 aside = world.width_cells * whole, behind = world.height_cells * whole;
  for (const i32 x : {point.x - aside, point.x, point.x + aside}) {
    for (const i32 z : {point.z - behind, point.z, point.z + behind}) {
      if (!site_clear_for(type, x >> 20, z >> 20, 0, 1, 0)) return false;
    }
  }
  if (feature_word_under(point) != feature_word::none) return false;
  if (lava_world == 0) return true;
  const std::array<u32, 3> position{static_cast<u32>(point.x), static_cast<u32>(point.y), static_cast<u32>(point.z)};
  return unit_spawn::average_plot_height(position, state.plot_records, world.width_cells, world.height_cells) >
         static_cast<u8>(world.sea_level);
}

// --- Watching ---

void Match::become_watcher(PlayerSetupInfo& setup) {
  constexpr u8 sight_options = 3;
  constexpr u16 shown = 0x10;
  scenario::begin_to_watch(world, world.players[outcome_view.local], setup);
  world.sight_rules &= static_cast<u8>(~sight_options);
  reset_sight_buffers(true);
  if (replication_hooks.player_status_changed) replication_hooks.player_status_changed(replication_hooks.user);

  WatchNotice notice = WatchNotice::ask;
  if (outcome_settings.host_watch && scenario::host_player_index(world) == outcome_view.local) {
    notice = WatchNotice::host_stays;
  } else if (scenario::computer_participants(world) != 0) {
    notice =
        scenario::connected_participants(world) != 0 ? WatchNotice::computers_need_this_machine : WatchNotice::quiet;
  }
  if (notice == WatchNotice::computers_need_this_machine || notice == WatchNotice::host_stays) {
    outcome_state.flags = static_cast<u16>(outcome_state.flags & ~shown);
  }
  if (watcher_hook.watches) watcher_hook.watches(watcher_hook.user, notice);
}

void Match::choose_continue_watching(bool keep) {
  constexpr u16 over = 0x04, shown = 0x10;
  constexpr i32 defeat = 2;
  outcome_state.flags = static_cast<u16>(outcome_state.flags & ~shown);
  if (keep) {
    if (replication_hooks.player_status_changed) replication_hooks.player_status_changed(replication_hooks.user);
    return;
  }
  outcome_state.flags |= over;
  outcome = defeat;
}

}  // namespace zq::sim::match_runtime
