/*
 * Gives the reason for a defeat as a fixed English phrase, without translation or a unit's name. A
 * skirmish is judged by the units left and the commander rule, a mission by its defeat conditions.
 * The views point at string literals, so they stay valid after the match is gone.
 */
#include "app/screens/campaign/why-lost.h"

#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"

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
      return "You lost what this mission had to keep";
    case Kind::death_timer_runs_out:
      return "The time is up";
    case Kind::any_unit_passes_x:
    case Kind::any_unit_passes_z:
      return "The enemy has come through";
    default:
      return {};
  }
}

bool is_met(const Condition& condition, u32 tick) {
  // A death timer is met from its own tick onward, whatever its satisfied flag says.
  return condition.kind == Kind::death_timer_runs_out ? tick >= condition.timer_ticks : condition.satisfied != 0;
}

}  // namespace

std::string_view why_lost(const sim::match_runtime::Match& match, bool campaign) {
  const World& world = match.world;
  if (!campaign) {
    if (world.players[world.local_player % player_count].units_owned != 0) return {};
    return world.commander_rule != 0 ? commander_fell : none_left;
  }
  // Empty slots are skipped, and the first met condition decides. If none is met, the result is
  // empty.
  for (const auto& condition : match.contest->scenario.defeat) {
    if (condition && is_met(*condition, static_cast<u32>(world.game_tick))) return reason(condition->kind);
  }
  return {};
}

}  // namespace zq::app
