// Scenario outcome: whether conditions hold, and what follows.
#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "base/ascii.h"
#include "data/definitions/units.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/rules/scenario/player-setups.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::sim::scenario {

namespace {

// Keeps track of mission conditions and turns them into a win or a loss. Conditions change in two
// ways: dispatch hands them destroyed and captured units as these events happen, while
// evaluate_condition looks at units, counts and the clock when asked. Both leave their findings in
// the Condition, and meet tells the host. victory_check and defeat_check choose the rules for the
// kind of game: campaigns combine conditions, other games look at players and their units.
// advance_outcome takes the two answers and holds the result back until the countdown in
// OutcomeState has run out.
constexpr u8 first_player = 0, second_player = 1;

std::span<Unit> units_of(const World& world, u8 player) { return player_units(world, world.players[player]); }
bool present(const Unit& unit) { return unit.type_index != 0; }

// --- Who is meant ---

bool of_type(const Condition& condition, const World& world, const Unit& unit) {
  const UnitDef* const def = definition_of(world, unit);
  return def && base::same_letters(def->unit_name, condition.unit_type);
}

bool of_wanted_type(const Condition& condition, const World& world, const Unit& unit) {
  return condition.unit_type[0] == '\0' || of_type(condition, world, unit);
}

// The index is stored signed and cast back to u16 for comparison, so 40000 is kept as -25536 and
// still matches 40000.
void look_up_type(Condition& condition, const World& world) {
  condition.type_index =
      static_cast<i16>(data::defs::unit_defs_type_id(world.unit_defs, world.unit_def_count, condition.unit_type));
}

// May be called again for a condition already met: the host hears of it once. The mark is set
// before the call, so a host that leads back here is not told twice, and it is saved with the
// game.
void meet(Condition& condition, const ConditionHost& host) {
  condition.satisfied = 1;
  if (condition.celebrated != 0) return;
  condition.celebrated = 1;
  host.condition_met(host.context);
}

// --- Events ---

// Counts on from where the condition stands, and no further than 2: the dying unit is still among them.
template <typename Counts>
bool at_most_one_left(Condition& condition, std::span<const Unit> units, Counts counts) {
  for (const Unit& unit : units) {
    if (condition.num_units > 1) break;
    if (present(unit) && counts(unit)) ++condition.num_units;
  }
  // One is the dying unit itself. Of three tanks the first death counts to 2 and stops there; when
  // the last one dies the count is 1 and the answer is true.
  return condition.num_units <= 1;
}

// The win kinds ask for a unit of the second player and go through meet. The defeat kinds set
// `satisfied` directly, so the host is not told.
void unit_destroyed(Condition& condition, const World& world, const Unit& unit, const ConditionHost& host) {
  const bool enemy = unit.player_id == second_player;
  const auto same_type = [&](const Unit& other) { return other.type_index == static_cast<u16>(condition.type_index); };
  const auto mobile = [&](const Unit& other) { return host.unit_is_mobile(host.context, other); };
  switch (condition.kind) {
    case Kind::kill_enemy_commander:
      if (enemy && is_side_commander(world, unit)) meet(condition, host);
      break;
    case Kind::kill_all_mobile_units:
      // The dying unit must itself be mobile, so losing a building cannot complete this condition.
      if (!enemy || !mobile(unit)) break;
      condition.num_units = 0;
      if (at_most_one_left(condition, units_of(world, second_player), mobile)) meet(condition, host);
      break;
    case Kind::kill_all_of_type:
      if (condition.satisfied || !enemy || !of_type(condition, world, unit)) break;
      condition.num_units = 0;
      look_up_type(condition, world);
      if (at_most_one_left(condition, units_of(world, second_player), same_type)) meet(condition, host);
      break;
    case Kind::kill_unit_type:
      if (condition.num_left_to_kill <= 0 || !enemy || !of_type(condition, world, unit)) break;
      // Compares the count before it goes down: from 3, the deaths find 3, 2 and 1, and the third
      // meets the condition. At 0 the guard above ends the counting.
      if (condition.num_left_to_kill-- <= 1) meet(condition, host);
      break;
    case Kind::commander_killed:
      if (unit.player_id == first_player && is_side_commander(world, unit)) condition.satisfied = 1;
      break;
    case Kind::all_units_killed_of_type:
      if (!of_type(condition, world, unit)) break;
      condition.num_units = 0;
      look_up_type(condition, world);
      // The result is dropped on purpose: the count carries into the next call, so both players'
      // units are added up. One unit left to the first player plus the dying one of the second
      // makes 2, and the condition stays open.
      at_most_one_left(condition, units_of(world, first_player), same_type);
      if (at_most_one_left(condition, units_of(world, second_player), same_type)) condition.satisfied = 1;
      break;
    case Kind::unit_type_killed:
      // The type is tested first, so other deaths take nothing from the count. Either player's
      // loss counts.
      if (of_type(condition, world, unit) && condition.num_left_to_kill-- <= 1) condition.satisfied = 1;
      break;
    default:
      break;
  }
}

// The unit must still carry the second player's id, so the event has to arrive before the unit
// changes hands.
void unit_captured(Condition& condition, const World& world, const Unit& unit, const ConditionHost& host) {
  const bool wanted = condition.kind == Kind::capture_unit_type && unit.player_id == second_player;
  if (wanted && of_type(condition, world, unit)) meet(condition, host);
}

template <typename Visit>
void each_condition(std::optional<Condition> (&slots)[Controller::slots], Visit visit) {
  // Walks all slots and skips empty ones, so it does not depend on victory_count or defeat_count.
  for (std::optional<Condition>& condition : slots) {
    if (condition) visit(*condition);
  }
}

// --- Queries ---

bool on_line(i16 cell, i32 line) { return std::abs(cell - line) < 3; }

// Whether one of the player's units does it. What has happened once stays so.
template <typename Does>
bool any_unit(Condition& condition, const World& world, u8 player, const ConditionHost* told, Does does) {
  if (condition.satisfied) return true;
  const auto units = units_of(world, player);
  if (std::none_of(units.begin(), units.end(), [&](const Unit& unit) { return present(unit) && does(unit); })) {
    return false;
  }
  // Without a host the condition is met in silence, as the two defeat kinds that watch a line ask
  // for.
  if (told) {
    meet(condition, *told);
  } else {
    condition.satisfied = 1;
  }
  return true;
}

// Units under construction, handed over or inside others don't keep a player in the game.
bool keeps_player(const UnitStatus& unit) {
  // carrier_state holds just the top byte of the carrier's flags, so the mask is moved down by 24
  // bits to fit it.
  constexpr u8 selectable = unit_state::selectable, base_carries = unit_state::air_base >> 24;
  return unit.type != 0 && (unit.state & selectable) && unit.build_remaining == 0 && unit.action_timer == 0 &&
         (!unit.has_carrier || (unit.carrier_state & base_carries));
}

bool all_units_killed(Condition& condition, const OutcomeView& view) {
  // Written anew each time, so unlike in any_unit an earlier result does not stick. An empty list
  // counts as all killed.
  condition.satisfied = std::none_of(view.units.begin(), view.units.end(), keeps_player);
  return condition.satisfied;
}

bool destroy_all_units_met(Condition& condition, const QueryContext& query) {
  if (query.view.unit_counts[second_player] != 0) return false;
  // meet is wanted here for its announcement alone, so the old value is put back. The answer
  // follows the unit count: if the enemy gets a unit again, the next call returns false.
  const i32 satisfied = condition.satisfied;
  meet(condition, query.host);
  condition.satisfied = satisfied;
  return true;
}

// --- Campaigns ---

bool campaign_victory(Controller& controller, const QueryContext& query) {
  if (!controller.registered) return false;
  // Stays true when there are no victory conditions.
  bool all = true;
  for (i32 i = 0; i < controller.victory_count; ++i) {
    Condition& condition = *controller.victory[i];
    if (controller.rules_version == 1) {
      // Under version 1 the conditions must hold in the same evaluation. The first that fails ends
      // it, and those after it are not evaluated this time.
      if (!evaluate_condition(condition, query)) return false;
      continue;
    }
    // Each may be met in its own time.
    if (!condition.satisfied && evaluate_condition(condition, query)) condition.satisfied = 1;
    // No early return here: later conditions must get their chance to be met while an earlier one
    // is still open.
    all = all && condition.satisfied;
  }
  return all;
}

bool campaign_defeat(Controller& controller, const QueryContext& query) {
  if (!controller.registered) return false;
  for (i32 i = 0; i < controller.defeat_count; ++i) {
    // One condition is enough, and an empty list never loses.
    if (evaluate_condition(*controller.defeat[i], query)) return true;
  }
  return false;
}

// --- Other games ---

bool offline_victory(const Controller& controller, const OutcomeView& view) {
  if (!controller.registered) return false;
  for (u8 p = 0; p < player_count; ++p) {
    if (p != view.local && !view.allied[p] && view.unit_counts[p] != 0) return false;
  }
  return true;
}

bool offline_defeat(const Controller& controller, const OutcomeView& view) {
  return controller.registered && view.unit_counts[view.local] == 0;
}

bool allied_victory(const World& world, const Player& player) {
  const PlayerSetupInfo* const setup = setup_of(world, player);
  return setup && (setup->flags2 & setup_flag2::allied_victory);
}

bool shares_victory(const World& world, u8 other) {
  const Player &local = world.players[world.local_player], &player = world.players[other];
  if (!allied_victory(world, local) || !allied_victory(world, player)) return false;
  // The alliance must stand in both directions.
  if (!local.allies[other] || !local.allied_by[other]) return false;
  for (u8 j = 0; j < player_count; ++j) {
    const Player& third = world.players[j];
    // A player with no units still counts if it has not created any yet. One that created 12 and
    // owns 0 is out and needs no alliance.
    const bool plays = simulation_state::takes_part(third) && (third.units_owned != 0 || third.units_created == 0);
    // The loop does not leave out `other`, so that player's entry for itself in `allies` must be
    // set too.
    if (plays && !watches(world, third) && !player.allies[j]) return false;
  }
  return true;
}

bool multiplayer_victory(const World& world) {
  // The range test also protects shares_victory, which uses local_player as an index.
  if (world.commander_rule == commander_death::deathmatch || world.local_player >= player_count) return false;
  for (u8 p = 0; p < player_count; ++p) {
    const Player& player = world.players[p];
    if (p == world.local_player || !simulation_state::takes_part(player) || watches(world, player)) continue;
    // A player who has not started yet holds victory back; otherwise the match could be won before
    // its units appear.
    if (player.units_created == 0) return false;
    if (player.units_owned != 0 && !shares_victory(world, p)) return false;
  }
  return true;
}

// --- The countdown to an outcome ---

// True when it runs out now.
bool count_down(OutcomeState& state) {
  constexpr i16 evaluations = 5;
  if (state.countdown < 0) state.countdown = evaluations;
  // From -1 the countdown is set to 5. Five calls find 5, 4, 3, 2 and 1 and return false; the
  // sixth finds 0, returns true and leaves -1, ready for a new start.
  if (state.countdown-- == 0) return true;
  state.flags |= outcome_flag::counting;
  return false;
}

Outcome decide(OutcomeState& state, bool won) {
  using namespace outcome_flag;
  if (won) {
    state.flags |= over | shown | victory;
    return Outcome::victory;
  }
  state.flags = static_cast<u16>((state.flags & ~shown) | over | defeat);
  return Outcome::defeat;
}

}  // namespace

void dispatch(Controller& controller, Event event, World& world, Unit& unit, const ConditionHost& host) {
  // `enabled` is not asked here, so events are still recorded while the checks are switched off.
  if (!controller.registered || (event != Event::unit_destroyed && event != Event::unit_captured)) return;
  const auto handle = [&](Condition& condition) {
    (event == Event::unit_destroyed ? unit_destroyed : unit_captured)(condition, world, unit, host);
  };
  each_condition(controller.victory, handle);
  each_condition(controller.defeat, handle);
}

bool condition_result(const Condition& condition) { return condition.satisfied != 0; }

void move_unit_to_radius_unit(Condition& condition, const World& world, const Unit& unit, const ConditionHost& host) {
  // The host's search of the circle decides which units come here; this adds owner, type and
  // whether the unit can be selected.
  if (unit.player_id == first_player && of_wanted_type(condition, world, unit) &&
      simulation_state::unit_selectable(world, unit)) {
    meet(condition, host);
  }
}

bool evaluate_condition(Condition& condition, const QueryContext& query) {
  const World& world = query.world;
  switch (condition.kind) {
    case Kind::destroy_all_units:
      return destroy_all_units_met(condition, query);
    case Kind::build_unit_type:
      // Zero means not looked up yet. If it stays zero nothing matches, because any_unit passes
      // over slots of type 0.
      if (condition.type_index == 0) look_up_type(condition, world);
      return any_unit(condition, world, first_player, &query.host, [&](const Unit& unit) {
        return unit.build_remaining == 0 && unit.type_index == static_cast<u16>(condition.type_index);
      });
    case Kind::move_unit_to_radius:
      return query.host.move_unit_to_radius_met(query.host.context, condition);
    case Kind::unit_type_passes_x:
      return any_unit(condition, world, first_player, &query.host, [&](const Unit& unit) {
        // The line is tested first, which spares most units the comparison of names.
        return on_line(unit.footprint_x, condition.line) && of_wanted_type(condition, world, unit);
      });
    case Kind::unit_type_passes_z:
      return any_unit(condition, world, first_player, &query.host, [&](const Unit& unit) {
        return on_line(unit.footprint_z, condition.line) && of_wanted_type(condition, world, unit);
      });
    case Kind::victory_timer_runs_out:
    case Kind::death_timer_runs_out:
      // Holds from the tick itself onwards: with 900, tick 899 is too early and 900 is enough.
      return query.tick >= condition.timer_ticks;
    case Kind::all_units_killed:
      return all_units_killed(condition, query.view);
    case Kind::any_unit_passes_x:
      return any_unit(condition, world, second_player, nullptr,
                      [&](const Unit& unit) { return on_line(unit.footprint_x, condition.line); });
    case Kind::any_unit_passes_z:
      return any_unit(condition, world, second_player, nullptr,
                      [&](const Unit& unit) { return on_line(unit.footprint_z, condition.line); });
    default:
      // These kinds are driven by events: the answer is what dispatch has left in the condition.
      return condition_result(condition);
  }
}

bool victory_check(Controller& controller, GameKind kind, const QueryContext& query) {
  if (!controller.enabled) return false;
  switch (kind) {
    case GameKind::campaign:
      return campaign_victory(controller, query);
    case GameKind::skirmish:
      return offline_victory(controller, query.view);
    case GameKind::multiplayer:
      return multiplayer_victory(query.world);
  }
  return false;
}

bool defeat_check(Controller& controller, GameKind kind, const QueryContext& query) {
  if (!controller.enabled) return false;
  // Skirmish and multiplayer share one rule for defeat, which needs a registered controller;
  // multiplayer_victory does not.
  return kind == GameKind::campaign ? campaign_defeat(controller, query) : offline_defeat(controller, query.view);
}

Outcome advance_outcome(OutcomeState& state, bool campaign, bool victory, bool defeat, bool defeat_counts, bool respawn,
                        bool watch) {
  state.flags &= static_cast<u16>(~outcome_flag::counting);
  // When victory and defeat come together, a campaign is won, but another game is lost if defeat
  // counts.
  const bool lost = campaign ? !victory : defeat && defeat_counts;
  // The countdown is left as it stands, so an outcome that lapses and returns goes on from there.
  if (!victory && !(campaign ? defeat : lost)) return Outcome::none;
  if (!count_down(state)) return Outcome::none;
  // Respawn goes before watching. Both return before decide, so the match is not marked as over.
  if (!campaign && lost && respawn) return Outcome::respawn;
  if (!campaign && lost && watch) return Outcome::watch;
  return decide(state, !lost);
}

Outcome advance_abandoned_outcome(OutcomeState& state, bool deathmatch, i32 connected) {
  // Uses the same countdown as advance_outcome, and can end in nothing but defeat.
  if (deathmatch || connected > 0) return Outcome::none;
  return count_down(state) ? decide(state, false) : Outcome::none;
}

}  // namespace zq::sim::scenario
