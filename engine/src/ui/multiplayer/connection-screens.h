// Connection screens: the way to the battle room, from the choice of a network to a game that is joined or hosted.
#pragma once

#include "ui/multiplayer/panels/panel.h"
#include "ui/multiplayer/room/lobby.h"

namespace zq::ui::frontend_multiplayer {

struct ConnectState {
  std::vector<Provider> providers;
  i32 chosen_provider = -1;
  std::vector<SessionEntry> sessions;
  SessionEntry chosen_session;
  std::string address;
  std::string error_text;  // shown when the next screen has opened

  // Each may be missing.
  std::function<std::string()> settings_read, settings_user;  // the address last used; a name for the player
  std::function<void(const std::string& address)> settings_write;

  // A launched game finds its own way.
  bool launch_address = false;
  bool join_pending = false, host_pending = false, host_now = false;
  bool waiting = false, launched_wait = false, exiting = false;
  u32 wait_deadline = 0, next_poll = 0, last_tick = 0, exit_deadline = 0;  // milliseconds
};

// What a screen answers to a press.
enum class ConnectAction : u8 {
  none,
  leave,
  settings,
  provider_chosen,
  providers,
  game_list,
  new_game,
  host,
  join,
  watch,
  host_not_found
};

ProviderKind provider_kind(const Guid& guid);
const char* reject_reason_text(u8 code);

void providers_open(Lobby& lobby, ConnectState& state, Panel& panel);
bool providers_take_launch(Lobby& lobby, ConnectState& state);  // has it chosen a provider?
ConnectAction providers_handle_event(Lobby& lobby, ConnectState& state, Panel& panel);

void tcp_open(Lobby& lobby, ConnectState& state, Panel& panel);
ConnectAction tcp_accept_launch_address(Lobby& lobby, ConnectState& state, Panel& panel);
ConnectAction tcp_handle_event(Lobby& lobby, ConnectState& state, Panel& panel);
bool connect_open_service(Lobby& lobby, ConnectState& state, const std::string& address);
void connect_show_error_text(Lobby& lobby, ConnectState& state);

bool game_list_open(Lobby& lobby, ConnectState& state, Panel& panel);
bool game_list_update(Lobby& lobby, ConnectState& state, Panel& panel);
void game_list_refresh_join(const Lobby& lobby, const ConnectState& state, Panel& panel);
ConnectAction game_list_handle_event(Lobby& lobby, ConnectState& state, Panel& panel);
ConnectAction game_list_tick(Lobby& lobby, ConnectState& state, Panel& panel);

void new_game_open(Lobby& lobby, ConnectState& state, Panel& panel);
ConnectAction new_game_handle_event(Lobby& lobby, ConnectState& state, Panel& panel);

// With the names and the password of the game record. A join is of `chosen_session`.
bool connect_host(Lobby& lobby, ConnectState& state);
bool connect_join(Lobby& lobby, ConnectState& state, bool watch);

}  // namespace zq::ui::frontend_multiplayer
