// Colours: the host sees to it that no two players have the same.
#pragma once

#include "ui/multiplayer/room/lobby.h"

namespace zq::ui::frontend_multiplayer {

u8 lobby_next_free_color(const Lobby& lobby);  // 0 when all are taken
bool lobby_color_available(const Lobby& lobby, u32 requester, u32 colour);
// On the host: gives that colour, or the next free one.
void lobby_assign_free_color(Lobby& lobby, u32 requester, u32 colour);
// For a player of this machine.
void lobby_request_color(Lobby& lobby, const Player& player, u32 colour);

}  // namespace zq::ui::frontend_multiplayer
