// The battle room's screen: rows of seats, the host's options, the chat and the start button.
#pragma once

#include "ui/multiplayer/panels/panel.h"
#include "ui/multiplayer/room/lobby.h"

namespace zq::ui::frontend_multiplayer {

enum class LobbyAction : u8 { none, leave, start, choose_map, view_map, restrictions, confirm_removal };
// What lies over the room.
enum class LobbyFront : u8 { room, map_view, other };

constexpr i32 least_unit_limit = 20;

// Buttons that a mod may add, and what pressing them says.
struct ModLobbyButton {
  u8 bit;
  const char* name;
  const char* chat;
};
inline constexpr ModLobbyButton kModLobbyButtons[] = {{lobby_button::autoteam, "AUTOTEAM", "+autoteam"},
                                                      {lobby_button::autopause, "AUTOPAUSE", ".autopause"},
                                                      {lobby_button::randomteam, "RANDOMTEAM", "+randomteam"},
                                                      {lobby_button::crcreport, "CRCREPORT", ".crcreport"}};

void lobby_enter_battleroom(Lobby& lobby, Panel& panel);
LobbyAction lobby_handle_event(Lobby& lobby, Panel& panel);
// At most thirty times a second: every pass sends something. Answers `start` when the host has launched the match,
// and then leaves what followed that record unread.
LobbyAction lobby_tick(Lobby& lobby, Panel& panel, LobbyFront front, Panel* side_panel);
bool lobby_ready_to_start(const Lobby& lobby);

void lobby_build_rows(Lobby& lobby, Panel& panel);
void lobby_update_status(Lobby& lobby, Panel& panel);
void lobby_update_option_buttons(const Lobby& lobby, Panel& panel);
void lobby_share_readiness(Lobby& lobby);  // computers are ready when their owner is
void lobby_follow_host_sliders(Lobby& lobby, Panel& panel);

}  // namespace zq::ui::frontend_multiplayer
