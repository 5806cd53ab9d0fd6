/*
 * Leaves pointer events to others by answering false, and polls nothing.
 */
#include "app/view/cinematic.h"

namespace zq::app {

bool take_cinematic_pointer_event(Runtime&, const SDL_Event&) { return false; }
void poll_cinematic_panel(Runtime&) {}

}  // namespace zq::app
