// The menu of a match, which pauses it for a lone player.
#pragma once

namespace zq::app {

class Runtime;

struct MatchMenus {
  bool shown = false;
  bool asks_to_close = false, shown_before_close = false;  // the window's own button
};

bool match_menu_shown(const Runtime&);
void show_match_pause_menu(Runtime&);
void resume_match_pause(Runtime&);

}  // namespace zq::app
