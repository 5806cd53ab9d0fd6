// The briefing before a mission.
#pragma once

namespace zq::app {

class Runtime;

void show_mission_briefing(Runtime&);  // of the chosen mission, which follows it
void tick_mission_briefing(Runtime&);

}  // namespace zq::app
