#include "app/campaign/briefing.h"

namespace zq::app {

void tick_mission_briefing(Runtime&) {}

}  // namespace zq::app
