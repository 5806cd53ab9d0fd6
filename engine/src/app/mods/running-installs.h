// Mod packages that reach the running game.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

struct ModInstallState {
  u64 next_handoff_poll = 0;  // SDL's milliseconds
};

void tell_mod_installs(Runtime&);      // once a frame
void take_handed_mod_files(Runtime&);  // those that another start of the program has left for this one

}  // namespace zq::app
