// Seating: how players come into the battle room, and how they go.
#pragma once

#include "ui/multiplayer/room/lobby.h"

namespace zq::ui::frontend_multiplayer {

// Reserves the seat; the computer sits when the network has announced it.
void lobby_add_computer(Lobby& lobby, i32 seat);
// `machine` and `hosts` as the network has told them.
bool lobby_add_player(Lobby& lobby, u32 id, std::string_view name, u32 machine = 0, bool hosts = false);
// Once, for a map whose own units need an owner.
bool seat_neutral_computer(Lobby& lobby);

// Refuses or removes a player. A human takes his machine's computers along.
void lobby_reject(Lobby& lobby, u32 id, u8 code);
void lobby_reject_unwanted_watchers(Lobby& lobby);
void retire_slot(Lobby& lobby, Player& player);
// Whoever may still speak for this machine.
Player* first_seated_here(const Lobby& lobby, const Player* except = nullptr);

}  // namespace zq::ui::frontend_multiplayer
