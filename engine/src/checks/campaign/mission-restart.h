// A mission begun anew by way of the match's menu, in a run without a window.
#pragma once

namespace zq::app {

class Runtime;

// Checks the cheats first, so that the restart has something to forget. Throws when a step leads elsewhere.
void restart_headless_mission(Runtime&);

}  // namespace zq::app
