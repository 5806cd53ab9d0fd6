// Pad actions: what the game does for each thing that a button can be bound to.
#pragma once

#include "app/controls/pad/pad-state.h"

namespace zq::app::pad_access {

void act_press(Runtime&, PadButton button, Action action);
void act_release(Runtime&, PadButton button, Action action);
void menu_step(Runtime&, Action action);  // one of those that repeat while they are held
bool match_suspended(Runtime&);           // the match waits for its other players

}  // namespace zq::app::pad_access
