// Match: objectives, alliances, and how the match ends for the player on this machine.
#include "sim/match-runtime/match-outcome.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "base/measures.h"
#include "data/definitions/units.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queue-walk.h"
#include "sim/match-runtime/players.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/selection/gameplay-input.h"
#include "sim/orders/units/unit-spawn.h"
#include "sim/rules/economy/match-economy.h"
#include "sim/rules/scenario/player-setups.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::sim::match_runtime {

namespace {

// Valid only for callbacks whose user pointer is the Match itself, as scenario_condition_host sets
// it.
Match& match_of(void* user) { return *static_cast<Match*>(user); }

// Whoever still carries out the first orders of a mission obeys his player afterwards.
bool becomes_selectable(const Match& match, const zq::Unit& unit) {
  // The flag is assigned anew for each order, so the walk has to end at the first match, or a
  // later order would overwrite it. An empty queue gives false.
  bool found = false;
  walk_queue<const simulation_state::Order>(match.state.order_queues[unit.index].primary, [&](const auto& order) {
    found = order.kind == data::mission_types::make_selectable;
    return !found;
  });
  return found;
}

// Condenses a unit into what the outcome checks read. Only the status gains the selectable bit
// from a queued order; the unit's own flags stay as they are.
scenario::UnitStatus status_of(const Match& match, const zq::Unit& unit) {
  scenario::UnitStatus status;
  status.type = static_cast<i16>(unit.type_index);
  // The cast keeps the lowest eight bits of the flags, while the carrier gives its highest eight:
  // flags of 0x12345678 would yield 0x78 here and 0x12 for a carrier.
  status.state = static_cast<u8>(unit.state_flags);
  if (!(unit.state_flags & unit_state::selectable) && becomes_selectable(match, unit)) {
    status.state |= unit_state::selectable;
  }
  status.build_remaining = unit.build_remaining;
  status.action_timer = unit.action_timer;
  const zq::Unit* const carrier = unit_of(match.world, unit.carried_by);
  status.has_carrier = carrier != nullptr;
  if (carrier) status.carrier_state = static_cast<u8>(carrier->state_flags >> 24);
  return status;
}

}  // namespace

// --- Objectives ---

namespace {

// Declared ahead because the two need each other: the host's callback calls this function, and
// this function builds a host of its own.
bool move_unit_to_radius_met(Match& match, scenario::Condition& condition);

// The callbacks capture nothing and find the match through context, so the host must not outlive
// the match.
scenario::ConditionHost scenario_condition_host(Match& match) {
  scenario::ConditionHost host;
  host.context = &match;
  host.condition_met = [](void* user) {
    const ScenarioHooks& hooks = match_of(user).listeners->scenario_hooks;
    if (hooks.condition_met) hooks.condition_met(hooks.user, "Victory Condition");
  };
  host.unit_is_mobile = [](void* user, const zq::Unit& unit) {
    // A unit counts as mobile when movement holds a ground runtime for it.
    return match_of(user).movement->ground_runtimes.at(unit.index) != nullptr;
  };
  host.move_unit_to_radius_met = [](void* user, scenario::Condition& condition) {
    return move_unit_to_radius_met(match_of(user), condition);
  };
  return host;
}

}  // namespace

void scenario_unit_destroyed(Match& match, unit_spawn::Slot& slot, DeathKind kind) {
  // Under rules version 2 a capture does not count as a destroyed unit. Under other versions it
  // does, and scenario_unit_captured reports its own event whatever the version.
  if (kind == DeathKind::capture && match.contest->scenario.rules_version == 2) return;
  scenario::dispatch(match.contest->scenario, scenario::Event::unit_destroyed, match.world, slot.legacy,
                     scenario_condition_host(match));
}

void scenario_unit_captured(Match& match, unit_spawn::Slot& slot) {
  scenario::dispatch(match.contest->scenario, scenario::Event::unit_captured, match.world, slot.legacy,
                     scenario_condition_host(match));
}

void disable_scenario(Match& match) { scenario::disable(match.contest->scenario); }

namespace {

bool move_unit_to_radius_met(Match& match, scenario::Condition& condition) {
  // The marker in point_y says that the height is still to be found. The terrain intersection
  // replaces all three coordinates, and they are kept in the condition so that later checks need
  // not repeat the work.
  if (condition.point_y == scenario::unresolved_point) {
    const FixedVec3 ground = gameplay_input::terrain_intersection(
        match.land->terrain, condition.point_x, condition.point_z, match.world.map_width, match.world.map_height);
    condition.point_x = ground.x;
    condition.point_y = ground.y;
    condition.point_z = ground.z;
  }
  // Carries what the visitor needs through its single user pointer. It lives on the stack, so the
  // visitor may use it only while the radius walk runs.
  struct Search {
    Match& match;
    scenario::Condition& condition;
    scenario::ConditionHost host;
  } search{match, condition, scenario_condition_host(match)};
  const auto visit = [](void* user, unit_spawn::Slot& slot, i32) {
    const Search& search = *static_cast<const Search*>(user);
    scenario::move_unit_to_radius_unit(search.condition, search.match.world, slot.legacy, search.host);
  };
  for_each_unit_in_radius(match, {condition.point_x, condition.point_y, condition.point_z}, condition.radius, visit,
                          &search);
  // Read after the walk, once each unit in the radius has been offered to the condition.
  return scenario::condition_result(condition);
}

}  // namespace

// --- Alliances ---

void configure_player_alliances(Match& match, u8 player, const AllianceRow& row) {
  // An owner outside the table raises a fault and changes nothing. Otherwise the row goes to the
  // contest, to the player in the world and, for the local player, to the outcome view; the three
  // must agree.
  if (player >= player_count) return match.fault.raise("alliance owner outside player table");
  match.contest->alliances[player] = {row, true};
  std::copy(row.begin(), row.end(), match.world.players[player].allies);
  if (match.contest->outcome_settings.configured && player == match.contest->outcome_view.local) {
    std::copy(row.begin(), row.end(), match.contest->outcome_view.allied);
  }
}

// Runs the other way from configure_player_alliances: what the world's player record says now is
// taken back into the contest row and the outcome view. A row that was never configured is left
// alone.
void follow_player_alliances(Match& match, u8 player) {
  if (!match.contest->alliances[player].resolved) return;
  AllianceRow& row = match.contest->alliances[player].row;
  for (u8 other = 0; other < player_count; ++other) {
    // The player's entry for himself keeps its configured value.
    if (other != player) row[other] = match.world.players[player].allies[other];
  }
  if (match.contest->outcome_settings.configured && player == match.contest->outcome_view.local) {
    std::copy(row.begin(), row.end(), match.contest->outcome_view.allied);
  }
}

void share_mapped_area(Match& match, u8 from, u8 to) {
  visibility_state::share_mapped_cells(match.knowledge->sight_grid, from, to);
}

// Works once per match: a second call raises a fault and leaves the first settings in place. Both
// checks come before the first write, so a refused call changes nothing.
void configure_outcomes(Match& match, u8 player, const AllianceRow& row, bool defeat_applies, bool campaign,
                        bool multiplayer) {
  if (match.contest->outcome_settings.configured) return match.fault.raise("outcome cadence already initialized");
  if (player >= player_count) return match.fault.raise("local outcome player outside table");
  match.contest->outcome_view = {};
  match.contest->outcome_view.local = player;
  match.contest->outcome_settings.configured = true;
  match.contest->outcome_settings.defeat_applies = defeat_applies;
  match.contest->outcome_settings.campaign = campaign;
  match.contest->outcome_settings.multiplayer = multiplayer;
  // Must follow the lines that set local and configured, since the row reaches the outcome view
  // only when both are in place.
  configure_player_alliances(match, player, row);
  match.world.local_player = player;
}

// --- Victory and defeat ---

namespace {

// Respawning takes both the deathmatch rule and a commander name for the local player; with an
// empty name there would be nothing to create.
bool respawn_bound(const Match& match) {
  return match.world.commander_rule == commander_death::deathmatch &&
         !scenario::commander_of(match.world, match.contest->outcome_view.local).empty();
}

}  // namespace

void end_abandoned_match(Match& match) {
  if (!match.contest->outcome_settings.multiplayer || match.contest->outcome_settings.finished) return;
  const scenario::Outcome answer = scenario::advance_abandoned_outcome(
      match.contest->outcome_state, match.world.commander_rule == commander_death::deathmatch,
      scenario::connected_participants(match.world));
  // An answer of none leaves any outcome stored earlier untouched.
  if (answer != scenario::Outcome::none) match.contest->outcome = static_cast<i32>(answer);
}

// Refreshes the outcome view, asks the scenario for victory and defeat, and lets advance_outcome
// turn both into one answer, which is then carried out. Before configure_outcomes, or once
// finished is set, it does nothing.
void advance_local_outcome(Match& match) {
  if (match.contest->outcome_settings.finished || !match.contest->outcome_settings.configured) return;
  for (u8 p = 0; p < player_count; ++p) match.contest->outcome_view.unit_counts[p] = match.world.players[p].units_owned;
  // Rebuilt from scratch on each call, so no status of an earlier call remains. Entries of type 0
  // are left out.
  match.contest->outcome_view.units.clear();
  for (const zq::Unit& unit : player_units(match.world, match.world.players[0])) {
    if (unit.type_index != 0) match.contest->outcome_view.units.push_back(status_of(match, unit));
  }

  const bool campaign = match.contest->outcome_settings.campaign;
  // Campaign outranks multiplayer: with both set, the kind is campaign.
  const scenario::GameKind kind = campaign                                      ? scenario::GameKind::campaign
                                  : match.contest->outcome_settings.multiplayer ? scenario::GameKind::multiplayer
                                                                                : scenario::GameKind::skirmish;
  const scenario::ConditionHost host = scenario_condition_host(match);
  const scenario::QueryContext query{match.world, match.contest->outcome_view, static_cast<u32>(match.world.game_tick),
                                     host};
  const bool victory = scenario::victory_check(match.contest->scenario, kind, query);
  // In a campaign a victory settles the matter, and defeat is not even checked. In the other kinds
  // both may be true at once, and advance_outcome receives both.
  const bool defeat = !(campaign && victory) && scenario::defeat_check(match.contest->scenario, kind, query);

  const u8 local = match.contest->outcome_view.local;
  const zq::Player& player = match.world.players[local];
  const bool has_setup = scenario::setup_of(match.world, player) != nullptr;
  const bool stays = match.contest->outcome_settings.host_watch && scenario::host_player_index(match.world) == local;
  // The setup is required because the watch branch below indexes the setups by setup_index - 1.
  // Beyond that it takes a multiplayer match, and either a host who stays on or rules that let the
  // defeated watch.
  const bool watch = has_setup && match.contest->outcome_settings.multiplayer &&
                     (stays || scenario::defeated_player_watches(match.world));
  // A player who already watches cannot be defeated once more.
  const bool defeat_counts = match.contest->outcome_settings.defeat_applies && !scenario::watches(match.world, player);
  const auto answer = scenario::advance_outcome(match.contest->outcome_state, campaign, victory, defeat, defeat_counts,
                                                respawn_bound(match), watch);
  // Respawning and watching let the match go on, so neither is stored as the outcome. Any other
  // answer except none is.
  if (answer == scenario::Outcome::respawn) {
    respawn_local_commander(match);
  } else if (answer == scenario::Outcome::watch) {
    become_watcher(match, match.world.setups[player.setup_index - 1]);
  } else if (answer != scenario::Outcome::none) {
    match.contest->outcome = static_cast<i32>(answer);
  }
}

// --- Deathmatch ---

namespace {

// Tests nine points, the place itself and its neighbours in a three by three grid, and one blocked
// point refuses the place. On a map 128 cells wide the neighbours in x lie 128 world units away.
bool respawn_site_clear(Match& match, u16 type, const FixedVec3& point) {
  // Room to all sides: a sixteenth of the map.
  const i32 aside = match.world.width_cells * whole, behind = match.world.height_cells * whole;
  for (const i32 x : {point.x - aside, point.x, point.x + aside}) {
    for (const i32 z : {point.z - behind, point.z, point.z + behind}) {
      if (!site_clear_for(match, type, plot_of(x), plot_of(z), 0, 1, 0)) return false;
    }
  }
  // Only the middle point must be free of features; the eight around it are not asked.
  if (feature_word_under(match, point) != feature_word::none) return false;
  // Height matters only on lava worlds, where the average plot height must be strictly above sea
  // level; a place exactly level with it is refused.
  if (match.land->lava_world == 0) return true;
  const std::array<u32, 3> position{static_cast<u32>(point.x), static_cast<u32>(point.y), static_cast<u32>(point.z)};
  return unit_spawn::average_plot_height(position, match.state.plot_records, match.world.width_cells,
                                         match.world.height_cells) > static_cast<u8>(match.world.sea_level);
}

// Draws places until one is clear. When all 9999 draws fail, the last place drawn is returned
// although it was refused, so the caller always gets a position.
FixedVec3 respawn_site(Match& match, u16 type) {
  constexpr int most_draws = 9999;
  const auto draw = [&](i32 size) {
    // A tenth of the map stays free at either edge. For a size of 2048 the margin is 204 and the
    // draw covers a span of 1640, so places begin at 204.
    const i32 margin = size / 10;
    return (margin + static_cast<i32>(match.random.bounded(static_cast<u32>(size - 2 * margin)))) * whole;
  };
  FixedVec3 site;
  for (int i = 0; i < most_draws; ++i) {
    // x is drawn before z, from the match's own random source. Changing the order or number of
    // draws changes what later users of that source receive.
    site.x = draw(match.world.width_cells * plot_size);
    site.z = draw(match.world.height_cells * plot_size);
    if (respawn_site_clear(match, type, site)) break;
  }
  return site;
}

}  // namespace

void respawn_local_commander(Match& match) {
  constexpr std::size_t longest_name = 148;
  constexpr i32 hundreds = 100;
  const u8 local = match.contest->outcome_view.local;
  const std::string_view name = scenario::commander_of(match.world, local);
  const u16 type = data::defs::unit_defs_type_id(match.world.unit_defs, match.world.unit_def_count, name);
  // Type 0 means that the name is not in the catalog. The name is cut to 148 characters for the
  // fault text.
  if (type == 0) return match.fault.raise("side commander is not in the unit catalog", name.substr(0, longest_name));

  // Going through Match::create binds the new unit and reports it to listeners like any other.
  unit_spawn::Slot* const slot =
      match.create({.player = local, .type = type, .place = respawn_site(match, type), .finished = true});
  if (!slot) return match.fault.raise("the deathmatch commander could not be created");

  // The amounts come from the host's setup, not the local player's, and count in hundreds: a
  // setting of 10 gives 1000. Without a host setup both are zero.
  const u8 host = scenario::host_player_index(match.world);
  const PlayerSetupInfo* const setup = scenario::setup_of(match.world, match.world.players[host]);
  const i32 metal = setup ? setup->metal * hundreds : 0, energy = setup ? setup->energy * hundreds : 0;
  // The same two amounts are granted as storage first and credited afterwards.
  unit_spawn::grant_start_storage(match.world.players[local], metal, energy);
  credit_energy(match, slot->legacy, static_cast<f32>(energy));
  credit_metal(match, slot->legacy, static_cast<f32>(metal));
  reset_sight_buffers(match, true);
  if (match.listeners->respawn_hooks.respawned)
    match.listeners->respawn_hooks.respawned(match.listeners->respawn_hooks.user);
  if (match.listeners->respawn_hooks.view_changed)
    match.listeners->respawn_hooks.view_changed(match.listeners->respawn_hooks.user);
}

// --- Watching ---

void become_watcher(Match& match, PlayerSetupInfo& setup) {
  using scenario::outcome_flag::shown;
  scenario::begin_to_watch(match.world, match.world.players[match.contest->outcome_view.local], setup);
  // Clears this one bit and keeps the other sight rules. It comes before the reset, so that the
  // buffers are set up under the changed rule.
  match.world.sight_rules &= static_cast<u8>(~sight_flag::hides_ground);
  reset_sight_buffers(match, true);
  if (match.listeners->replication_hooks.player_status_changed)
    match.listeners->replication_hooks.player_status_changed(match.listeners->replication_hooks.user);

  WatchNotice notice = WatchNotice::ask;
  // The order of the tests ranks the notices: a host who stays gets host_stays even when computer
  // players take part.
  if (match.contest->outcome_settings.host_watch &&
      scenario::host_player_index(match.world) == match.contest->outcome_view.local) {
    notice = WatchNotice::host_stays;
  } else if (scenario::computer_participants(match.world) != 0) {
    // With computer players present, the number of connected participants decides: one or more
    // means this machine is still needed, zero means quiet.
    notice = scenario::connected_participants(match.world) != 0 ? WatchNotice::computers_need_this_machine
                                                                : WatchNotice::quiet;
  }
  // For these two notices the shown flag is taken back; for ask and quiet it stays as it was.
  if (notice == WatchNotice::computers_need_this_machine || notice == WatchNotice::host_stays) {
    match.contest->outcome_state.flags = static_cast<u16>(match.contest->outcome_state.flags & ~shown);
  }
  if (match.listeners->watcher_hook.watches)
    match.listeners->watcher_hook.watches(match.listeners->watcher_hook.user, notice);
}

// Carries out the player's choice. Either way the shown flag is cleared; staying then only
// announces the status and leaves the outcome alone.
void choose_continue_watching(Match& match, bool keep) {
  using scenario::outcome_flag::over, scenario::outcome_flag::shown;
  match.contest->outcome_state.flags = static_cast<u16>(match.contest->outcome_state.flags & ~shown);
  if (keep) {
    if (match.listeners->replication_hooks.player_status_changed)
      match.listeners->replication_hooks.player_status_changed(match.listeners->replication_hooks.user);
    return;
  }
  // Leaving marks the outcome state as over and stores defeat as the result, so the state and the
  // contest tell the same story.
  match.contest->outcome_state.flags |= over;
  match.contest->outcome = static_cast<i32>(scenario::Outcome::defeat);
}

}  // namespace zq::sim::match_runtime
