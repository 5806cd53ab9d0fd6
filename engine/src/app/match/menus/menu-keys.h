// Keys while a match's menu is open, as far as they mean more than the panel itself knows.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

bool take_match_menu_key(Runtime&, const SDL_Event& event);  // before dialogs, which take every key

void escape_match_menu(Runtime&);  // answers No, or goes on playing
bool enter_match_menu(Runtime&);   // answers No; false when nothing is asked

}  // namespace zq::app
