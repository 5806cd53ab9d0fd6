// Chat: to whom a line goes that the player wrote.
#pragma once

#include <string>

#include "sim/match-runtime/legacy-records.h"

namespace zq {
struct WorldView;
}

namespace zq::ui::hud {

struct ChatHost {
  void* user = nullptr;
  // Who is to hear the line, see `console::ChatMode`: commands are carried out here.
  u8 (*filter)(void* user, const std::string& text, u8 mode) = nullptr;
  void (*send)(void* user, const Player& from, const std::string& text, u8 kind, const char* recipients) = nullptr;
};

// "a:" before it sends a line to allies, "e:" to enemies, and the number of a player to that one.
void send_chat_line(WorldView& view, std::string text, const ChatHost& host);

}  // namespace zq::ui::hud
