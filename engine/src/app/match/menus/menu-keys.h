// Keys and the wheel while a match's menu is open, as far as they mean more than the panel itself knows. The
// battlefield behind it can still be zoomed, and turned in 3D.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

bool take_match_menu_event(Runtime&, const SDL_Event& event);  // before dialogs, which take every one

void escape_match_menu(Runtime&);  // answers No, or goes on playing
bool enter_match_menu(Runtime&);   // answers No; false when nothing is asked

// The question that the window's button asks. What was in use then, like Space and the arrows, must not answer.
bool question_interrupts_battle(const Runtime&);

}  // namespace zq::app
