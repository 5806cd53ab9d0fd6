// The screen on which a game is named, and how a session is hosted or joined.
#include "ui/multiplayer/connection-screens.h"
#include "ui/multiplayer/room/colours.h"
#include "ui/multiplayer/room/messages.h"

namespace zq::ui::frontend_multiplayer {
namespace {

// Gives this machine seat 0 in a freshly reset lobby. The password flag is set only for a host
// whose session has a password, so the session must be filled in beforehand.
void sit_down(Lobby& lobby, bool hosts, const std::string& name) {
  Game& game = *lobby.game;
  lobby_reset(lobby, game);
  lobby_seat_local(lobby, 0, hosts, netgame::plain_name(name));
  set_flag2(local_info(lobby), setup_flag2::password, hosts && lobby.session.password[0]);
}

// Writes the id given by the network into both the player and its setup record, which must agree.
// Call it after sit_down, which resets the lobby and seats the local player.
void take_id(Lobby& lobby, u32 id) {
  lobby.game->tick_flags |= game_flag::network;
  local_player(lobby).network_id = static_cast<i32>(id);
  local_info(lobby).player_id = id;
}

}  // namespace

void new_game_open(Lobby& lobby, ConnectState& state, Panel& panel) {
  SessionRecord& session = lobby.session;
  // The launcher's nickname wins over the one in the session, and the system's user name is used
  // only if both are empty.
  if (lobby_launch_block_active(lobby) && !lobby.launch_link.block->nickname.empty())
    set_text(session.nickname, lobby.launch_link.block->nickname);
  if (!session.nickname[0] && state.settings_user) set_text(session.nickname, state.settings_user());
  const auto show = [&](const char* name, const auto& field) {
    panel_set_text(panel, name, field);
    // `field` is a reference to the array itself, so sizeof gives its full size; the value is the
    // number of letters that fit before the closing zero.
    panel_set_value(panel, name, sizeof field - 1);
  };
  show("GAMENAME", session.game_name);
  show("NICKNAME", session.nickname);
  panel_set_text(panel, "PASSWORD", session.password);
  panel_set_focus(panel, "GAMENAME");
  state.host_now = lobby_launch_active(lobby);
}

ConnectAction new_game_handle_event(Lobby& lobby, ConnectState&, Panel& panel) {
  const Press press{panel};
  // A press on one field leads on to the next and ends at OK; none of these presses starts the
  // game, as the test for OK below returns first.
  if (press.is("GAMENAME")) panel_set_focus(panel, "NICKNAME");
  if (press.is("NICKNAME")) panel_set_focus(panel, "PASSWORD");
  if (press.is("PASSWORD")) panel_set_focus(panel, "OK");
  if (press.is("CANCEL")) {
    lobby_sound(lobby, "Previous");
    return ConnectAction::game_list;
  }
  if (!press.is("OK")) return ConnectAction::none;
  SessionRecord& session = lobby.session;
  lobby_sound(lobby, "BigButton");
  // Stored before the names are checked, so it stays in the session even if a name is missing. It
  // may be empty.
  set_text(session.password, panel_text(panel, "PASSWORD"));
  for (const auto& [name, wish] :
       {std::pair{"GAMENAME", "You must enter a game name"}, std::pair{"NICKNAME", "You must enter your name"}}) {
    // The first empty field gets the focus and the message. The names reach the session only when
    // both are filled.
    if (!panel_text(panel, name).empty()) continue;
    panel_set_focus(panel, name);
    lobby_message(lobby, wish);
    return ConnectAction::none;
  }
  set_text(session.game_name, panel_text(panel, "GAMENAME"));
  set_text(session.nickname, panel_text(panel, "NICKNAME"));
  return ConnectAction::host;
}

bool connect_host(Lobby& lobby, ConnectState&) {
  if (!lobby.net.host) return false;
  SessionRecord& session = lobby.session;
  sit_down(lobby, true, session.nickname);
  const u32 wanted = lobby_launch_block_active(lobby) ? lobby.launch_link.block->player_count : 0;
  // A launcher's count holds from 2 up to one below player_count: 4 gives 4, while 0 or 1 gives
  // player_count.
  const u32 most = wanted >= 2 && wanted < player_count ? wanted : player_count;
  session.player_limit = static_cast<i32>(most);
  // Must outlive the call to net.host, because the request holds bare pointers into its text and
  // data.
  const SessionDescription description = lobby_session_description(lobby);
  const HostRequest request{session.game_name,   session.nickname,         session.password,       most,
                            lobby.game->players, description.text.c_str(), description.data.data()};
  u32 id = 0;
  if (lobby.net.host(lobby.net.context, &request, &id) != 0) return false;
  take_id(lobby, id);
  return true;
}

bool connect_join(Lobby& lobby, ConnectState& state, bool watch) {
  if (!lobby.net.join) return false;
  const SessionRecord& session = lobby.session;
  const JoinRequest request{state.chosen_session.instance_id.data(), session.nickname, session.password, watch,
                            lobby.game->players};
  // The screen may be drawn while the host has not answered.
  lobby_message(lobby, "Waiting for host...");
  // Raised only around the call to net.join, which may take long, and lowered before its result is
  // looked at.
  state.waiting = true;
  u32 id = 0;
  const int code = lobby.net.join(lobby.net.context, &request, &id);
  state.waiting = false;
  // Success and a player's own leaving clear the waiting message; other codes replace it with
  // their reason.
  lobby_message(lobby, code == refusal::none || code == refusal::left ? "" : reject_reason_text(static_cast<u8>(code)));
  if (code != refusal::none) return false;
  // Unlike the host, a joining player sits down only once accepted, so a refusal does not reset
  // the lobby.
  sit_down(lobby, false, session.nickname);
  take_id(lobby, id);
  // Set after sit_down and before the player info is sent, so that the first message already says
  // whether this player only watches.
  set_option(local_info(lobby), setup_option::watching, watch);
  lobby_send_player_info(lobby);
  lobby_request_color(lobby, local_player(lobby), 0);
  return true;
}

}  // namespace zq::ui::frontend_multiplayer
