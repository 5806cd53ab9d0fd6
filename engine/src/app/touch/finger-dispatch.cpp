/*
 * Takes no touch event, so `running` stays as it was.
 */
#include "app/touch/finger-dispatch.h"

namespace zq::app {

bool take_touch_event(Runtime&, const SDL_Event&, bool&) { return false; }
void tick_touch(Runtime&) {}

}  // namespace zq::app
