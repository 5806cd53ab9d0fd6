// What a match between machines does to the program around it: its log, its clock, its stores and its whiteboard.
#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/motion/mirrored-units.h"
#include "app/match/hud/match-messages.h"
#include "app/match/view/game-speed.h"
#include "app/match/view/whiteboard.h"
#include "app/outside/network/network-play.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/settings/profile-layers.h"
#include "netgame/recorder-commands.h"
#include "sim/match-runtime/match.h"
#include "ui/hud/players/resource-sharing.h"
#include "ui/hud/players/team-panels.h"

namespace zq::app {
namespace {

namespace net = zq::netgame::match;

// The kind of resource is a template argument because ShareHost wants a plain function for each,
// and neither could carry it otherwise. Nothing is sent when no match is loaded.
template <bool metal>
void tell_gift(void* user, u8 from, u8 to, f32 amount) {
  const NetworkPlay* play = NetworkPlay::find(*static_cast<Runtime*>(user));
  if (net::NetMatch* match = play ? loaded_net_match(*play) : nullptr)
    net_match_send_give(*match, from, to, metal, amount);
}

// The transfer's flag has the opposite sense: a gift marked paid goes in as false. Needs a match
// in the runtime, as its world is changed directly.
void give(Runtime& runtime, u8 from, u8 to, bool metal, f32 amount, bool paid) {
  const ui::hud::ShareHost others{&runtime, tell_gift<false>, tell_gift<true>};
  (metal ? ui::hud::transfer_metal : ui::hud::transfer_energy)(runtime.match->world, from, to, amount, !paid, others);
}

void take_pause(Runtime& runtime, u8 player, bool paused) {
  // Sets the clock and compares in one step: a pause told twice is announced once.
  if (std::exchange(match_clock(runtime).paused, paused) == paused) return;
  std::string& said = runtime.state.status_text;
  // Only the two pause texts are cleared; any other status stays.
  if (said == "Game paused" || said == "Resumed") said.clear();
  const Player& who = runtime.match->world.players[player];
  // If the player who paused has since left, the end of the pause is not put down to a decision of
  // theirs: the news says that the game goes on.
  const char* const news = paused                  ? "has paused the game"
                           : who.leave_reason != 0 ? "had paused the game: it goes on"
                                                   : "has resumed the game";
  post_match_message(runtime, ui::hud::player_name(who) + " " + translate_ui(news), sim::messages::news, 0, no_player);
}

// The clock is changed before the news is posted, so the announcement describes what already
// holds.
void take_speed_lock(Runtime& runtime, const zq::netgame::RecorderSession& session) {
  session.speed_lock ? lock_game_speed(runtime, session.lower, session.upper) : unlock_game_speed(match_clock(runtime));
  post_match_message(runtime, speed_lock_announcement(session), sim::messages::news, 0, no_player);
}

}  // namespace

// Each function holds the runtime by reference, so the host must not be used after the runtime is
// gone.
net::NetHost program_net_host(Runtime& runtime) {
  net::NetHost host;
  host.chat = [&runtime](u8 player, const std::string& line) {
    post_match_message(runtime, line, sim::messages::chat, 0, player);
  };
  host.notice = [&runtime](const std::string& line) {
    post_match_message(runtime, line, sim::messages::news, 0, no_player);
  };
  host.departed = [&runtime](u8 player) {
    sim::messages::post_departure(*runtime.view, player, message_hooks(runtime));
  };
  host.speed_changed = [&runtime](u16 speed) { take_game_speed(runtime, speed); };
  host.speed_lock_changed = [&runtime](const auto& session) { take_speed_lock(runtime, session); };
  host.pause_changed = [&runtime](u8 player, bool paused) { take_pause(runtime, player, paused); };
  host.give = [&runtime](u8 from, u8 to, bool metal, f32 amount, bool paid) {
    give(runtime, from, to, metal, amount, paid);
  };
  host.whiteboard = [&runtime](net::Bytes batch) { receive_whiteboard_batch(runtime, batch); };
  return host;
}

net::NetRules profile_net_rules(const Runtime& runtime) {
  net::NetRules rules;
  const auto* profile = next_match_profile(runtime);
  // Without a profile the defaults of NetRules apply.
  if (!profile) return rules;
  const auto& network = profile->network;
  rules.votes = network.vote_reject.on;
  rules.vote_seconds = network.vote_reject.vote_timeout_s;
  rules.silence_vote_seconds = network.vote_reject.timeout_vote_s;
  rules.keep_remote_colours = network.preserve_remote_player_colour.on;
  rules.host_stays = network.host_stays_as_watcher.on;
  // The tick counts only while the sync is on: a profile with tick 30 and the sync off gives 0.
  rules.commander_tick = network.commander_start_sync.on ? network.commander_start_sync.tick : 0;
  return rules;
}

// Seat and player share one index. In a catch-up tick this must come before observe_unit_playout,
// which would otherwise work with the ticks of the step before.
void follow_mirror_ticks(Runtime& runtime, const net::NetMatch& match) {
  for (u32 i = 0; i < player_count; ++i) unit_playout(runtime).player_ticks[i] = match.seats[i].units_tick;
}

}  // namespace zq::app
