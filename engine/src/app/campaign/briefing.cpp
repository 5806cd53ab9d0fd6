/*
 * Answers a request for a mission's briefing with a translated message; its tick does nothing.
 */
#include "app/campaign/briefing.h"

#include "app/frontend/frontend-services.h"

namespace zq::app {

void show_mission_briefing(Runtime& runtime) {
  show_unsupported(runtime, translate_ui("Missions cannot be played yet."));
}
void tick_mission_briefing(Runtime&) {}

}  // namespace zq::app
