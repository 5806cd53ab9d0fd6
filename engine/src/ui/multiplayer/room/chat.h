// The chat of the battle room, and the commands that begin with a plus sign.
#pragma once

#include "ui/multiplayer/room/lobby.h"

namespace zq::ui::frontend_multiplayer {

constexpr i32 chat_line_height = 14;

void lobby_post_chat(Lobby& lobby, std::string_view line);  // on this machine only
void lobby_say(Lobby& lobby, const Player& player, std::string_view text);
void lobby_say_alliance(Lobby& lobby, const Player& other, bool allied);  // of the local player
// The newest ones, of which the oldest comes first.
std::vector<std::string> lobby_chat_lines(const Lobby& lobby, std::size_t most = ChatRing::line_count);

bool lobby_run_setup_command(Lobby& lobby, std::string_view text);  // was it one?
// What the local player has typed.
void lobby_enter_chat_line(Lobby& lobby, const std::string& text);

}  // namespace zq::ui::frontend_multiplayer
