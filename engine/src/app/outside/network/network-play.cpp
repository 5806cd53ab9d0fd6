/*
 * Keeps one controller for a program and takes it from the multiplayer screens through a shared
 * match and back. Binding gives the screens a connection, the battle room's end sets `play.shared`
 * up elsewhere, and leaving winds down the recording, the match, the connection and the screens in
 * that order. The controllers sit in one list that owns them and is searched by address. Calls
 * that touch the running world ask `loaded_net_match` first, which is null outside a match and
 * while it still loads.
 */
#include "app/outside/network/network-play.h"

#include <algorithm>
#include <cstdio>
#include <vector>

#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/match-messages.h"
#include "app/match/setup/seats/seating.h"
#include "app/outside/network/recordings/playback.h"
#include "app/outside/network/recordings/recorder.h"
#include "app/outside/network/screens/waiting-window.h"
#include "app/outside/network/starting/launch.h"
#include "app/outside/network/starting/netgame-options.h"
#include "app/outside/network/starting/shared-start.h"
#include "app/screens/frontend/frontend-services.h"
#include "netgame/session/session-lobby.h"
#include "network/relay/relay-driver.h"
#include "sim/match-runtime/match.h"
#include "ui/multiplayer/screen-host.h"

namespace zq::app {
namespace {

namespace net = zq::netgame::match;
namespace room = ui::frontend_multiplayer;

// Usually one; a check that plays two machines has two.
std::vector<std::unique_ptr<NetworkPlay>>& controllers() {
  // The window system calls exit() in mid-frame when it loses its display. A controller then goes with the statics,
  // and what it uses on its way out must be older than the list.
  room::multiplayer_host();
  netgame_context();
  // Statics are destroyed in reverse order of construction. Destroying this list can run
  // `net_leave`, which still reads `netgame_context()`.
  static std::vector<std::unique_ptr<NetworkPlay>> all;
  return all;
}

// The port and packet rate replace the defaults of the config only when they were given. The
// result is null when no connection could be made, and the caller has to check.
net::NetConnection* create_connection() {
  const NetgameContext& context = netgame_context();
  net::SessionLobbyConfig config;
  config.driver = kry::network::relay_driver_from_environment();
  if (context.options.enumeration_port) config.host.enumeration_port = *context.options.enumeration_port;
  if (context.switches.rate_given) config.packet_rate = context.switches.packet_rate;
  net::NetConnection* connection = net::net_connection_create(config);
  if (connection) connection->packets.send_error_percent = context.switches.send_error;
  return connection;
}

}  // namespace

NetworkPlay* NetworkPlay::find(const Runtime& runtime) {
  const auto found = std::ranges::find_if(controllers(), [&](const auto& play) { return &play->runtime == &runtime; });
  return found == controllers().end() ? nullptr : found->get();
}

NetworkPlay* NetworkPlay::of_match(const World& world) {
  const auto plays = [&](const auto& play) { return play->runtime.match && &play->runtime.match->world == &world; };
  const auto found = std::ranges::find_if(controllers(), plays);
  return found == controllers().end() ? nullptr : found->get();
}

// The list holds pointers, so the returned reference stays valid when the list grows, until
// `free_for` or program exit.
NetworkPlay& NetworkPlay::of(Runtime& runtime) {
  NetworkPlay* const known = find(runtime);
  return known ? *known : *controllers().emplace_back(std::make_unique<NetworkPlay>(runtime));
}

void NetworkPlay::free_for(Runtime& runtime) {
  const auto found = std::ranges::find_if(controllers(), [&](const auto& play) { return &play->runtime == &runtime; });
  if (found == controllers().end()) return;
  // The controller is taken out of the list before it is destroyed at the end of this function, so
  // its destructor never runs in the middle of an erase. Between this line and the next the list
  // holds a null entry that the lookups would dereference, so nothing that searches may come
  // between.
  const std::unique_ptr<NetworkPlay> going = std::move(*found);
  controllers().erase(found);
}

// The connection goes last: `net_leave` still closes it, and the screens hold a net made from it
// until they are bound to an empty one. `start_match` is emptied because it captures this object
// by reference.
NetworkPlay::~NetworkPlay() {
  end_demo_playback(*this);
  net_leave(*this);
  if (screens) {
    screens->start_match = {};
    room::multiplayer_reset(*screens);
    room::multiplayer_bind_net({}, *screens);
  }
  if (connection) net_connection_destroy(connection);
}

void net_bind_multiplayer(NetworkPlay& play, room::ScreenHost& screens) {
  // Screens belong to one controller at a time. If another has them, this call changes nothing,
  // and `play.screens` keeps its former value.
  const auto taken = [&](const auto& other) { return other.get() != &play && other->screens == &screens; };
  if (std::ranges::any_of(controllers(), taken)) return;
  play.screens = &screens;
  // Binding again reuses the connection that is already there.
  if (!play.connection) play.connection = create_connection();
  if (!play.connection) return void(std::fputs("multiplayer: session storage is unavailable\n", stderr));
  // This callback and `start_match` below keep a reference to `play`, which is why a NetworkPlay
  // can't be copied and must stay at its address.
  play.connection->while_waiting = [&play] { keep_waiting_window(play); };
  room::multiplayer_bind_net(session_lobby_net(*play.connection), screens);
  room::multiplayer_bind_player_timeout(netgame_context().switches.player_timeout, screens);
  room::multiplayer_bind_launch_link(launch_link(), screens);
  screens.start_match = [&play](room::Lobby&) { announce_shared_start(play); };
}

void net_leave(NetworkPlay& play) {
  if (!play.shared) return;
  if (const auto& recording = play.shared->recording) {
    // The match is null until it is attached, and counts as tick 0 then. The tick has to be read
    // here, while `shared` still exists.
    const auto* match = play.shared->net.match;
    const u32 tick = match ? match->world.game_tick : 0;
    if (tick) {
      finish_recording(*recording, tick);
    } else {
      recording->discard();  // who gives up while others load has no match
    }
  }
  // `shared` owns the NetMatch, so it is detached from the match before the reset destroys it.
  net_match_detach(play.shared->net);
  play.shared.reset();
  net_connection_close(*play.connection);  // while it is open, every match counts as one between machines
  play.connection->packets.send_error_percent = netgame_context().switches.send_error;  // the console's was the match's
  room::multiplayer_reset(*play.screens);
}

bool net_session_open(const NetworkPlay& play) { return play.connection && play.connection->is_open; }
bool net_local_watcher(const NetworkPlay& play) { return play.shared && local_player_watches(play.runtime); }

net::NetMatch* loading_net_match(const NetworkPlay& play) {
  return play.shared && play.shared->net.phase == net::NetMatch::Phase::loading ? &play.shared->net : nullptr;
}

// A match must be attached and the loading phase over; an attached match that still loads gives
// null.
net::NetMatch* loaded_net_match(const NetworkPlay& play) {
  return play.shared && play.shared->net.match && !loading_net_match(play) ? &play.shared->net : nullptr;
}

void net_say(NetworkPlay& play, const std::string& text) {
  if (!loaded_net_match(play)) return;
  World& world = play.runtime.match->world;
  sim::messages::post_chat(*play.runtime.view, world.players[world.local_player], text.c_str(), sim::messages::chat,
                           nullptr, message_hooks(play.runtime));
}

void net_send_chat(NetworkPlay& play, const char* line) {
  net::NetMatch* const match = loaded_net_match(play);
  if (!match || !line) return;
  // What the console has set must reach the link before this line is sent, not with the next
  // frame.
  follow_send_switches(play);
  net_match_say(*match, line, play.runtime.view->chat_mode, play.runtime.view->chat_targets);
}

bool net_give(NetworkPlay& play, u8 from, u8 to, bool metal, f32 amount) {
  if (!play.shared) return false;
  net::NetMatch* const match = loaded_net_match(play);
  // The answer tells whether the match is shared, not whether anything was given. While loading,
  // for a seat out of range, or for one that another machine plays, nothing is handed over and the
  // result is still true. The range check must stay ahead of the seat lookup.
  if (match && from < player_count && match->seats[from].local) match->host.give(from, to, metal, amount, false);
  return true;
}

void net_pause_key(NetworkPlay& play, bool paused) {
  net::NetMatch* const match = loaded_net_match(play);
  if (!match || net_match_set_pause(*match, paused)) return;
  // The request was refused, so the clock is put into the opposite state: a refused pause (true)
  // leaves `paused` false, and a refused unpause leaves it true.
  match_clock(play.runtime).paused = !paused;
  match->host.notice(translate_ui(match->held_by_autopause ? "At the start only the host can unpause"
                                                           : "Only those who play can pause the game"));
}

bool net_final_economy_settled(NetworkPlay& play) {
  net::NetMatch* const match = loaded_net_match(play);
  // Without a loaded match there is nothing to wait for, so the answer is true.
  return !match || net_match_final_economy_settled(*match);
}

// Needs `play.shared` and, once the host is gone, the connection; neither is checked here. The
// comparison with `no_machine` comes first because that value is no index into the seats.
bool net_parted_without_host(const NetworkPlay& play) {
  const net::NetMatch& match = play.shared->net;
  const bool host_gone = match.host_machine != net::no_machine && match.seats[match.host_machine].gone;
  return host_gone && !net_connection_apart(*play.connection).empty();
}

}  // namespace zq::app
