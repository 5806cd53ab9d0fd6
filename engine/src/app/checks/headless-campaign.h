// A mission of a campaign without a window, reached by way of its briefing.
#pragma once

#include <string>

namespace zq::app {

class Runtime;

// The one that `--campaign` and `--mission` name. Tells how it is set up, and answers its name.
std::string start_headless_campaign_mission(Runtime&);

}  // namespace zq::app
