// The start of a campaign's mission.
#pragma once

#include <string>

namespace zq::app {

class Runtime;

void start_campaign_mission(Runtime&);                      // the chosen one; a message says why it can't start
bool load_campaign_map(Runtime&, const std::string& name);  // false when the map lacks a file

}  // namespace zq::app
