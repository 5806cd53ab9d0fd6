// Match messages: the log of a match as the program writes it, and what units report.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/match/battle-panels/status-line.h"
#include "view/messages.h"

namespace zq::app {

class Runtime;

struct MatchMessages {
  u32 random = 1;  // chooses among phrases only
  StatusLine status;
};

// What the rules of the log ask of the program; extensions may change it.
sim::messages::Hooks message_hooks(Runtime&);
void bind_message_log(Runtime&);  // for each new match

// Without a match these do nothing.
void post_match_message(Runtime&, std::string_view text, u8 kind, u16 unit, u8 player);
// Under the name of the unit, or of its type when it has died.
void post_unit_report(Runtime&, u16 unit, u16 type, std::string_view report);
std::vector<std::string> match_message_lines(Runtime&);  // oldest first

}  // namespace zq::app
