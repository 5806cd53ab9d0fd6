// The panels of a match's menu: the menu itself, what leaves the match, and the settings that it is played by.
#pragma once

namespace zq::app {

class Runtime;

void open_match_menu_panel(Runtime&);  // without art the match is held all the same
void close_match_menu_panels(Runtime&);

}  // namespace zq::app
