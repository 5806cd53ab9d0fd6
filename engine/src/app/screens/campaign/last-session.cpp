/*
 * Turns the finished match kept in the endgame state into a small script node for control
 * programs, with words in place of enum values, and gives a null node when there is no finished
 * match.
 */
#include "app/screens/campaign/last-session.h"

#include "app/core/runtime/runtime.h"
#include "app/screens/campaign/endgame.h"
#include "base/enum-rows.h"
#include "control/adapter/queries.h"

namespace zq::app {

formats::zqscript::Node local_control_last_session(const EndgameState* endgame) {
  using namespace local_control;
  constexpr base::EnumRow<data::campaign::SessionKind, const char*> kinds[] = {
      {data::campaign::SessionKind::none, "none"},
      {data::campaign::SessionKind::campaign, "campaign"},
      {data::campaign::SessionKind::skirmish, "skirmish"},
      {data::campaign::SessionKind::multiplayer, "multiplayer"}};
  // Stops the build when a row is out of order, so a new session kind needs its row in the
  // matching place.
  static_assert(base::rows_in_order(kinds));
  if (!endgame || !endgame->match) return null();
  const FinishedMatch& match = *endgame->match;
  // Decides whether mission_index carries a number: a skirmish gives null there, whatever
  // match.mission holds.
  const bool mission = match.kind == data::campaign::SessionKind::campaign;
  return object({{"kind", string(base::said_of(kinds, match.kind))},
                 {"status", string("finished")},
                 {"outcome", string(local_control_outcome_name(match.outcome))},
                 {"tick", integer(match.tick)},
                 {"local_player", integer(match.local_player)},
                 {"mission_index", mission ? integer(match.mission) : null()}});
}

}  // namespace zq::app
