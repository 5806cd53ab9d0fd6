/*
 * Finds the sentence that explains a won or lost match and translates it. Skirmishes are judged
 * from the state of the players and the commander rule, and campaign missions from the victory and
 * defeat conditions of their scenario. Condition kinds map to English phrases, and told translates
 * a phrase before it puts in the unit's name. An empty result means that no reason is known, and
 * it passes through from the helpers to the caller.
 */
#include "app/screens/campaign/why-ended.h"

#include <span>

#include "app/screens/frontend/frontend-services.h"
#include "data/definitions/units.h"
#include "data/languages.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/scenario/player-setups.h"

namespace zq::app {
namespace {

using sim::scenario::Condition;
using sim::scenario::Kind;

constexpr std::string_view commander_fell = "Your commander has fallen", none_left = "You have no units left";

std::string_view reason(Kind kind) {
  switch (kind) {
    case Kind::commander_killed:
      return commander_fell;
    case Kind::all_units_killed:
      return none_left;
    case Kind::all_units_killed_of_type:
    case Kind::unit_type_killed:
      return "Your {unit} fell";
    case Kind::death_timer_runs_out:
      return "The time is up";
    case Kind::any_unit_passes_x:
    case Kind::any_unit_passes_z:
      return "The enemy has come through";
    default:
      return {};
  }
}

// The timer is compared with the clock and its satisfied flag is not consulted. With timer_ticks
// at 900, tick 899 is too early and tick 900 counts.
bool is_met(const Condition& condition, u32 tick) {
  return condition.kind == Kind::death_timer_runs_out ? tick >= condition.timer_ticks : condition.satisfied != 0;
}

// Names the goal from the winner's side. Kinds without a phrase give an empty view.
std::string_view goal_reached(Kind kind) {
  switch (kind) {
    case Kind::kill_enemy_commander:
      return "The enemy commander has fallen";
    case Kind::destroy_all_units:
      return "The enemy has no units left";
    case Kind::kill_all_mobile_units:
      return "The enemy has nothing left that moves";
    case Kind::kill_all_of_type:
    case Kind::kill_unit_type:
      return "{unit} destroyed";
    case Kind::build_unit_type:
      return "{unit} built";
    case Kind::capture_unit_type:
      return "{unit} captured";
    case Kind::move_unit_to_radius:
    case Kind::unit_type_passes_x:
    case Kind::unit_type_passes_z:
      return "{unit} has arrived";
    case Kind::victory_timer_runs_out:
      return "You held out until the end";
    default:
      return {};
  }
}

// In the player's language, with the name of the unit that the condition is about.
std::string told(std::string_view words, const Condition& condition, const World& world) {
  constexpr std::string_view mark = "{unit}";
  std::string text = translate_ui(std::string{words});
  // Searched in the translated text, because another language may put the unit elsewhere in the
  // sentence or leave the mark out.
  const std::size_t at = text.find(mark);
  if (at == text.npos) return text;
  const u32 type = data::defs::unit_defs_type_id(world.unit_defs, world.unit_def_count, condition.unit_type);
  // Type 0 means that the condition's unit was not found among the definitions, and the general
  // word "Unit" stands in for its name.
  const std::string name{type != 0 ? data::languages::unit_display_name(world.unit_defs[type]) : translate_ui("Unit")};
  return text.replace(at, mark.size(), name);
}

// Those in gave_up are also counted in all, so equal numbers mean that every opponent left.
struct Opponents {
  i32 all = 0, gave_up = 0;
};

// Counts the enemies that really took part: it passes over the local player, inactive slots,
// players who never created a unit, allies and onlookers.
Opponents opponents(const sim::match_runtime::Match& match) {
  const World& world = match.world;
  const Player& local = world.players[world.local_player % player_count];
  Opponents count;
  for (const Player& player : std::span(world.players, player_count)) {
    if (&player == &local || player.active == 0 || player.units_created == 0 || local.allies[player.player_id] ||
        sim::scenario::came_to_watch(world, player))
      continue;
    ++count.all;
    // gave_up holds one bit for each player id. With the value 4, player 2 adds 4 >> 2 & 1 = 1 and
    // player 1 adds 0.
    count.gave_up += match.contest->gave_up >> player.player_id & 1;
  }
  return count;
}

std::string_view why_skirmish_won(const sim::match_runtime::Match& match) {
  const auto [all, gave_up] = opponents(match);
  const bool several = all > 1;
  // Has to come before the next test, where 0 == 0 would claim that the enemies left.
  if (all == 0) return "You have no enemies left";
  if (gave_up == all) return several ? "Your enemies have left the game" : "Your enemy has left the game";
  // Some but not all gave up, so there are at least two opponents and the plural fits. With all 3
  // and gave_up 1, this is the answer.
  if (gave_up != 0) return "Your enemies have fallen or left the game";
  const bool by_commander = match.world.commander_rule != 0;
  if (several) return by_commander ? "All enemy commanders have fallen" : "Your enemies have no units left";
  return goal_reached(by_commander ? Kind::kill_enemy_commander : Kind::destroy_all_units);
}

}  // namespace

std::string why_won(const sim::match_runtime::Match& match, bool campaign) {
  if (!match.contest->won_since) return {};
  if (!campaign) return translate_ui(std::string{why_skirmish_won(match)});
  const auto& scenario = match.contest->scenario;
  // Only a reference to the first slot; it is read below just when the mission has exactly one
  // goal. Several goals get a general sentence.
  const auto& goal = scenario.victory[0];
  return scenario.victory_count == 1 ? told(goal_reached(goal->kind), *goal, match.world)
                                     : translate_ui("All goals of this mission are reached");
}

std::string why_lost(const sim::match_runtime::Match& match, bool campaign) {
  const World& world = match.world;
  if (!campaign) {
    // A local player who still owns units was not beaten by the rules below, so no reason is
    // given.
    if (world.players[world.local_player % player_count].units_owned != 0) return {};
    return translate_ui(std::string{world.commander_rule != 0 ? commander_fell : none_left});
  }
  // The first met condition in list order gives the reason, even when several are met at the same
  // tick.
  for (const auto& condition : match.contest->scenario.defeat) {
    if (condition && is_met(*condition, static_cast<u32>(world.game_tick)))
      return told(reason(condition->kind), *condition, world);
  }
  return {};
}

}  // namespace zq::app
