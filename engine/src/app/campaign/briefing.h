// The briefing before a mission.
#pragma once

namespace zq::app {

class Runtime;

void tick_mission_briefing(Runtime&);

}  // namespace zq::app
