// Does each switch of the mod lead to a run that plays what was chosen?
#pragma once

namespace zq::app {

class Runtime;

// The share of one run: switches on the settings dialog, and the program starts again. The last run only looks.
void check_mod_switch(Runtime&);

}  // namespace zq::app
