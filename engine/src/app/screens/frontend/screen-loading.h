// Loading a screen, and the states behind it.
#pragma once

#include "ui/screens/screen.h"

namespace zq::app {

class Runtime;

void load(Runtime&, Screen);
// One pass of the front end's states.
void run_frontend_states(Runtime&);

}  // namespace zq::app
