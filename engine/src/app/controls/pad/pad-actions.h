// Pad actions: what the game does for each thing that a button can be bound to.
#pragma once

#include "app/controls/pad/pad-state.h"

namespace zq::app::pad_access {

void act_press(Runtime&, PadButton button, Action action);
void act_release(Runtime&, PadButton button, Action action);
void leave_pointer(Runtime&);                                 // in a menu, to its frame, until it is moved again
void press_latch(Runtime&, PadButton button, Action action);  // as long as the button is held
void menu_step(Runtime&, Action action);                      // one of those that repeat while they are held
bool menu_has_pages(Runtime&);                                // which the shoulder buttons turn
bool menu_keeps_changes(Runtime&);                            // with Menu, and B drops them
bool menu_steps_sideways(Runtime&);  // A does nothing to what has the focus, but left and right do
bool stands_behind_list(Runtime&);   // where a held direction ends; it would come back into the list
// After the pointer its button is meant, after the D-pad the one that has the focus.
bool confirms_by_click(Runtime&);
bool match_suspended(Runtime&);  // the match waits for its other players

}  // namespace zq::app::pad_access
