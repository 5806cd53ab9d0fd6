// Loading a screen, and the states behind it.
#pragma once

#include "ui/screens/screen.h"

namespace zq::app {

class Runtime;

void load(Runtime&, Screen);
void leave_battle_room(Runtime&);  // else a match that begins would count as one with its machines
// One pass of the front end's states.
void run_frontend_states(Runtime&);

}  // namespace zq::app
