/*
 * Steps a running view glide, and on the frame where the contest's won_since changes to a set
 * value, starts a glide to a recent last blow and posts the reason for the victory. Those who only
 * watch get neither.
 */
#include "app/match/menus/last-blow.h"

#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/match-messages.h"
#include "app/match/match-clock.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/why-ended.h"
#include "app/screens/frontend/frontend-services.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"

namespace zq::app {

void show_last_blow(Runtime& runtime, u64 now) {
  constexpr i32 recent = 90;  // ticks
  const auto& contest = *runtime.match->contest;
  MatchMessages& messages = runtime.messages.make();
  step_view_glide(runtime, messages.to_last_blow, now);
  // exchange stores the new value and hands back the old, so the rest runs once per change and not
  // on every frame.
  if (std::exchange(messages.won_since, contest.won_since) == contest.won_since) return;
  if (!contest.won_since || (current_extension_state(runtime) & watching_only)) return;

  // For a win at tick 1000, a blow at 911 counts, as 911 + 90 is above it; one at 910 doesn't.
  if (contest.last_blow && contest.last_blow->tick + recent > *contest.won_since)
    messages.to_last_blow = view_glide_to(runtime, contest.last_blow->place, now);
  const std::string reason = why_won(*runtime.match, campaign_state(runtime).session_active);
  if (!reason.empty())
    post_match_message(runtime, translate_ui("Victory") + ": " + reason, sim::messages::notice, 0, no_player);
}

}  // namespace zq::app
