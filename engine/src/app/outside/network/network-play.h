// Network play: one program's connection, the battle room on it, and the match that follows.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "app/match/battle-panels/loading-screen.h"
#include "app/match/setup/seats/shared-seats.h"
#include "app/outside/network/match-report.h"
#include "base/game-loop.h"
#include "netgame/match/inboxes.h"
#include "netgame/match/recovery.h"
#include "netgame/recording/playback.h"
#include "netgame/recording/recording-writer.h"
#include "netgame/session/connection.h"
#include "ui/console/network-commands.h"

namespace zq::ui::console {
struct ConsoleHost;
}
namespace zq::ui::frontend_multiplayer {
struct ScreenHost;
}

namespace zq::app {

class Runtime;

// From the end of the battle room until the match is left.
struct SharedMatch {
  SharedStart start;
  zq::netgame::match::NetMatch net;
  zq::netgame::match::Inboxes inboxes;
  zq::netgame::match::LoadingPace pace;
  bool built = false;                         // building it ends the match before, which is not its own end
  std::optional<LoadingScreenScope> waiting;  // for the other machines
  base::game_loop::LagGuard lag_guard;
  u32 last_tick_ms = 0;
  u32 refusals_told = 0;
  std::unique_ptr<session::demo::RecordingWriter> recording;
  std::string recording_trouble;  // which the player has not been told yet
  zq::netgame::match::Recovery recovery;
  bool recovering = false;  // the player has been told so
};

// A recorded game that is the running match.
struct Replay {
  std::unique_ptr<session::demo::DemoSession> session;
  u8 viewer = 0;
  bool units_differ = false;  // from those it was recorded with
  bool end_told = false;
  bool speed_chosen = false;  // by the viewer, who keeps it
};

struct NetworkPlay {
  static NetworkPlay& of(Runtime&);  // made on first use
  static NetworkPlay* find(const Runtime&);
  static NetworkPlay* of_match(const World&);  // null for a match of no program here
  static void free_for(Runtime&);

  explicit NetworkPlay(Runtime& program) : runtime(program) {}
  NetworkPlay(const NetworkPlay&) = delete;
  NetworkPlay& operator=(const NetworkPlay&) = delete;
  ~NetworkPlay();

  Runtime& runtime;
  ui::frontend_multiplayer::ScreenHost* screens = nullptr;  // none while another program of the process has them
  zq::netgame::match::NetConnection* connection = nullptr;
  std::chrono::steady_clock::time_point waiting_drawn;  // the last frame while a screen waited
  bool start_due = false;  // the room has ended, and the match is built with the next frame
  std::unique_ptr<SharedMatch> shared;
  std::unique_ptr<Replay> replay;
  zq::netgame::match::LinkSwitches link;  // of this match

  zq::netgame::console::ConsoleNetworkHooks console_hooks;
  MatchReport report;
};

// --- network-play.cpp ---

// Makes the connection and gives it to the screens.
void net_bind_multiplayer(NetworkPlay&, ui::frontend_multiplayer::ScreenHost& screens);
void net_leave(NetworkPlay&);  // a match, and with it the session; nothing outside one

bool net_session_open(const NetworkPlay&);
inline bool net_match_active(const NetworkPlay& play) { return play.shared != nullptr; }
bool net_local_watcher(const NetworkPlay&);
zq::netgame::match::NetMatch* loading_net_match(const NetworkPlay&);
zq::netgame::match::NetMatch* loaded_net_match(const NetworkPlay&);  // null until all players have loaded

void net_say(NetworkPlay&, const std::string& text);  // as the player's own line of chat
void net_send_chat(NetworkPlay&, const char* line);
bool net_give(NetworkPlay&, u8 from, u8 to, bool metal, f32 amount);  // false outside a match between machines
void net_pause_key(NetworkPlay&, bool paused);
bool net_final_economy_settled(NetworkPlay&);
bool net_parted_without_host(const NetworkPlay&);  // he has gone, and some don't reach each other: then it is over

// --- net-host.cpp ---

// What a match asks of the program, without the connection: a replay needs the same.
zq::netgame::match::NetHost program_net_host(Runtime&);
zq::netgame::match::NetRules profile_net_rules(const Runtime&);
void follow_mirror_ticks(Runtime&, const zq::netgame::match::NetMatch&);  // for the playout, after records came

// --- shared-step.cpp ---

void net_frame(NetworkPlay&);
void net_receive(NetworkPlay&);           // part of the frame: what has arrived
void follow_send_switches(NetworkPlay&);  // the same: what the console has set reaches the link
void run_shared_tick(NetworkPlay&);
bool net_simulation_step(NetworkPlay&);  // true when the tick that is due was run or held here

// --- link-recovery.cpp ---

// After `net_receive`. True while an online room stands still because some machine has lost its link.
bool net_recover(NetworkPlay&);

// --- console-hooks.cpp ---

void bind_console_network_hooks(NetworkPlay&, ui::console::ConsoleHost& host);

}  // namespace zq::app
