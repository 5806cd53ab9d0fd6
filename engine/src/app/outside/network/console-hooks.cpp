// How the console's network commands reach the match.

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/outside/network/network-play.h"
#include "app/outside/network/starting/launch.h"
#include "data/match-rules.h"
#include "netgame/team-rules.h"
#include "sim/match-runtime/match.h"
#include "ui/console/console-host.h"

namespace zq::app {
namespace {

namespace net = zq::netgame::match;
namespace team_rules = ui::frontend_multiplayer::team_rules;

// By where they began, so that the teams alternate around the map.
std::string deal_teams(NetworkPlay& play, std::string_view argument) {
  // Looked up at the time of the command, since the hook may outlast the match it was bound in.
  net::NetMatch* const match = loaded_net_match(play);
  if (!match || !net_match_hosted_here(*match)) return "+autoteam is only available to the host of a multiplayer game";
  const i32 teams = team_rules::dealt_team_count(argument);
  team_rules::SeatNumbers positions;
  std::ranges::copy(play.shared->start.start_positions, positions.begin());
  for (u8 i = 0; i < player_count; ++i) {
    // A negative position means that the seat has no start, and its team is left alone. With 3
    // teams, positions 0, 1, 2 and 3 go to teams 0, 1, 2 and 0.
    if (positions[i] >= 0) net_match_deal_team(*match, i, static_cast<u8>(positions[i] % teams));
  }
  for (const auto& step : team_rules::alliances_by_position(positions, teams).steps) {
    net_match_deal_alliance(*match, step.seat, step.other, step.value != 0);
  }
  return "The players now form " + std::to_string(teams) + " teams";
}

}  // namespace

// The hooks live inside play and the console gets only their address, so play must outlive the
// console's use of them. Assigning {} first drops a team_deal left from an earlier binding.
void bind_console_network_hooks(NetworkPlay& play, ui::console::ConsoleHost& host) {
  auto& hooks = play.console_hooks = {};
  hooks.link = &play.link;
  hooks.reset_traffic = [&play] {
    if (play.connection) play.connection->packets.traffic = {};
  };
  hooks.page_available = [] { return launch_active() && extension_hooks().page; };
  hooks.page_send = [](const std::string& user, const std::string& text) {
    if (extension_hooks().page) extension_hooks().page(user, text);
  };
  // Decided once, at binding: without a match, or with the rule off, team_deal stays empty.
  if (play.runtime.match && play.runtime.match->rules_view()->teams_team_number_alliances.on) {
    hooks.team_deal = [&play](std::string_view argument) { return deal_teams(play, argument); };
  }
  hooks.vote = [&play](bool yes) {
    net::NetMatch* const match = loaded_net_match(play);
    // The vote counts for whichever question is open at this moment; without a loaded match the
    // answer is false.
    return match && net_match_cast_vote(*match, match->vote.id, yes);
  };

  // A plain function pointer can capture nothing, so the runtime comes in as the argument and the
  // match is found from it.
  host.player_status_changed = [](void* runtime) {
    net::NetMatch* const match = loaded_net_match(NetworkPlay::of(*static_cast<Runtime*>(runtime)));
    if (match) net_match_send_player_status(*match);
  };
  host.ready_user = &hooks;
  host.console_ready = zq::netgame::console::register_console_commands;
}

}  // namespace zq::app
