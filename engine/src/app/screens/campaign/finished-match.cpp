/*
 * Copies what the end screen needs out of the world, so that it can be used after the match itself
 * is gone.
 */
#include "app/screens/campaign/finished-match.h"

#include "app/screens/campaign/campaign-state.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/scenario/player-setups.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::app {

bool FinishedMatch::won() const { return outcome == static_cast<i32>(sim::scenario::Outcome::victory); }

FinishedMatch finished_match(const sim::match_runtime::Match& over, const CampaignState& campaign,
                             data::campaign::SessionKind kind, i32 outcome) {
  const World& world = over.world;
  FinishedMatch match;
  match.kind = kind;
  match.outcome = outcome;
  // An index outside the player table falls back to player 0, which keeps the lookup below in
  // bounds.
  match.local_player = world.local_player < player_count ? world.local_player : u8{0};
  const Player& player = world.players[match.local_player];
  // Without a setup for this player `side` stays 0.
  if (const PlayerSetupInfo* setup = sim::scenario::setup_of(world, player)) match.side = setup->side;
  match.watched = sim::scenario::came_to_watch(world, player);
  match.leave_reason = player.leave_reason;
  match.mission = campaign_mission_index(&campaign.campaign);
  return match;
}

}  // namespace zq::app
