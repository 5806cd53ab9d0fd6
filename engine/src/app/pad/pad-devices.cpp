/*
 * Takes no event, so each stays free for other handlers.
 */
#include "app/pad/pad-devices.h"

namespace zq::app {

bool take_pad_event(Runtime&, const SDL_Event&, bool&) { return false; }
void tick_pad(Runtime&) {}

}  // namespace zq::app
