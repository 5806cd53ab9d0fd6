// A match in an online room while a link is lost: what the player is told, and the ticks that catch up.
#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/motion/mirrored-units.h"
#include "app/match/match-clock.h"
#include "app/outside/network/network-play.h"
#include "sim/match-runtime/match.h"
#include "view/messages.h"

namespace zq::app {
namespace {

namespace net = zq::netgame::match;

// A failure's text is longer than what a small window shows of a line.
void tell_player(const net::NetMatch& match, std::string_view text) {
  constexpr std::size_t longest = 54;
  static_assert(longest < sim::messages::line_bytes);
  while (match.match && !text.empty()) {
    const std::size_t end = text.size() <= longest ? text.size() : std::min(text.rfind(' ', longest), longest);
    match.host.notice(std::string{text.substr(0, end)});
    text.remove_prefix(std::min(text.find_first_not_of(' ', end), text.size()));
  }
}

// These ticks are not the match clock's, so their faults are reported here.
void run_catch_up_tick(NetworkPlay& play) {
  Runtime& runtime = play.runtime;
  run_shared_tick(play);
  follow_mirror_ticks(runtime, play.shared->net);
  observe_unit_playout(runtime.match.get(), unit_playout(runtime));
  if (!runtime.match->fault.set) return;
  report_match_tick_error(runtime, runtime.match->fault.text);
  runtime.match->fault.clear();
}

}  // namespace

bool net_recover(NetworkPlay& play) {
  SharedMatch& shared = *play.shared;
  net::NetConnection& connection = *play.connection;
  const bool paused = net_connection_paused(connection);
  if (paused && shared.net.phase == net::NetMatch::Phase::ended) {
    // It hears nothing any more and could prove nothing; and its player must be free to leave.
    if (const std::string error = net_connection_error(connection); !error.empty()) tell_player(shared.net, error);
    net_connection_close(connection);
    return shared.recovering = false;
  }
  if (std::exchange(shared.recovering, paused) != paused)
    tell_player(shared.net, paused ? "A connection was interrupted; waiting for all players" : "All players are back");
  if (paused && !shared.inboxes.behind)
    recovery_step(shared.recovery, shared.net, connection, [&play] { run_catch_up_tick(play); });
  return paused;
}

}  // namespace zq::app
