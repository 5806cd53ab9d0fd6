// The panels of a match's menu: the menu itself, what leaves the match, and the settings that it is played by.
#pragma once

#include <string>

namespace zq::app {

class Runtime;

// Where players go when they leave a match, as an extension calls it; empty for the main menu.
std::string return_label(Runtime&);
inline constexpr std::size_t longest_return_label = 9;  // that buttons and questions have room for

void open_match_menu_panel(Runtime&);  // without art the match is held all the same
void close_match_menu_panels(Runtime&);

// Asks whether the program is to end in the middle of a match. False when there is nothing to ask.
bool request_match_close(Runtime&);

}  // namespace zq::app
