// Match report: what a launcher hears of a match between machines, and the lines that it may show in it.
#pragma once

#include <string>

#include "base/numbers.h"

namespace zq::app {

struct NetworkPlay;

enum class GameEvent : u8 { watching = 4, endgame = 7 };

// Runs from the start of the match until its player has left it or its last screen.
struct MatchReport {
  bool runs = false;
  std::string last_line;  // of the chat that everybody could read
};

void open_reporter(NetworkPlay&);
void close_reporter(NetworkPlay&);
void report_chat_line(NetworkPlay&, const char* line);
void report_game_event(NetworkPlay&, GameEvent event);

// On this machine alone, in as many lines as it takes. False when no reported match runs.
bool post_to_match(NetworkPlay&, const std::string& text);

}  // namespace zq::app
