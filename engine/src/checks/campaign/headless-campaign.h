// Missions of a campaign without a window, reached by way of their briefings.
#pragma once

#include <string>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

// The one that `--campaign` and `--mission` name. Tells how it is set up, and answers its name.
std::string start_headless_campaign_mission(Runtime&);

void start_first_campaign_mission(Runtime&);  // of the first side, on the easiest level; says nothing

// Leaves a mission that is decided by way of the end screen, and starts the next after a victory. Answers its name, or
// nothing when there is none to play.
std::string advance_headless_campaign(Runtime&, u64 run_tick);

bool in_campaign_mission(Runtime&);  // with its battlefield on the screen

}  // namespace zq::app
