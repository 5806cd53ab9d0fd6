// Battle room messages: what this room tells the others, and what it makes of their news.
#pragma once

#include "ui/multiplayer/room/lobby.h"

namespace zq::ui::frontend_multiplayer {

// To `everybody`, each other machine hears it once. Nothing leaves before a flush.
void lobby_send(const Lobby& lobby, u32 from, u32 to, std::span<const u8> record, bool alone = false);
void lobby_flush(const Lobby& lobby);

void lobby_send_player_info(Lobby& lobby);  // of every seat of this machine
void lobby_send_slot_table(Lobby& lobby);   // the host's order, which also goes into its game record
void lobby_request_machine_groups(Lobby& lobby);
bool assign_machine_group(Lobby& lobby, const netgame::MachineGroupRequestRecord& request);

// How the game is listed.
struct SessionDescription {
  std::string text;
  SessionData data{};
};
SessionDescription lobby_session_description(Lobby& lobby);
void lobby_publish_session(Lobby& lobby);

// True when the room changed. A record that its sender has no right to send changes nothing.
bool lobby_apply_event(Lobby& lobby, const LobbyEvent& event);

}  // namespace zq::ui::frontend_multiplayer
