// Recorder lines: what the battle room does about chat that begins with a full stop.
#pragma once

#include "ui/multiplayer/room/lobby.h"

namespace zq::ui::frontend_multiplayer {

// True when the line was a command that the room took.
bool recorder_chat_line(Lobby& lobby, i32 seat, std::string_view line);
void recorder_say(Lobby& lobby, std::string_view text);               // to all, in nobody's name
void recorder_tell(Lobby& lobby, u32 player, std::string_view text);  // to one, who may have come later
// After the seat's setup record has arrived.
void recorder_note_block(Lobby& lobby, i32 seat);
bool recorder_lobby_record(Lobby& lobby, i32 seat, std::span<const u8> record);

}  // namespace zq::ui::frontend_multiplayer
