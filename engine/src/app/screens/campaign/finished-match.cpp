#include "app/screens/campaign/finished-match.h"

#include <algorithm>
#include <span>

#include "app/screens/campaign/campaign-state.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/scenario/player-setups.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::app {

namespace {

bool anybody_left(const World& world) {
  return std::ranges::any_of(std::span(world.players, player_count),
                             [&](const Player& player) { return sim::scenario::is_left(world, player); });
}

}  // namespace

bool FinishedMatch::won() const { return outcome == static_cast<i32>(sim::scenario::Outcome::victory); }

std::string winners_of(const sim::match_runtime::Match& match) {
  const World& world = match.world;
  const bool have_gone = !anybody_left(world);
  std::string names;
  const Player* first = nullptr;
  for (const Player& player : std::span(world.players, player_count)) {
    if (have_gone ? !(match.contest->won_and_left >> player.player_id & 1) : !sim::scenario::is_left(world, player))
      continue;
    if (first && !first->allies[player.player_id]) return {};
    const std::string_view name{player.name, sizeof player.name};
    names.append(first ? ", " : "").append(name.substr(0, name.find('\0')));
    first = &player;
  }
  return names;
}

FinishedMatch finished_match(const sim::match_runtime::Match& over, const CampaignState& campaign,
                             data::campaign::SessionKind kind, i32 outcome) {
  const World& world = over.world;
  FinishedMatch match;
  match.kind = kind;
  match.outcome = outcome;
  match.local_player = world.local_player < player_count ? world.local_player : u8{0};
  const Player& player = world.players[match.local_player];
  if (const PlayerSetupInfo* setup = sim::scenario::setup_of(world, player)) match.side = setup->side;
  match.watched = sim::scenario::came_to_watch(world, player);
  match.leave_reason = player.leave_reason;
  match.mission = campaign_mission_index(&campaign.campaign);
  return match;
}

}  // namespace zq::app
