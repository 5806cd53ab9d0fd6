// View rules: keys that a mod adds to the view of a match.
#pragma once

#include <string>
#include <string_view>
#include <vector>

union SDL_Event;

namespace zq::app {

class Runtime;

bool handle_view_rule_key(Runtime&, const SDL_Event& event);  // true when it took the event

// The player's own lines of chat, one after another.
std::vector<std::string> chat_macro_lines(std::string_view text);
// Says a line as the player, to others only with `relay`.
void give_view_command(Runtime&, const std::string& text, bool relay);

}  // namespace zq::app
