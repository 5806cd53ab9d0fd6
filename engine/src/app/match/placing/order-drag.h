// Order drag: a unit that is pulled somewhere goes there before it carries on with its orders.
#pragma once

#include "base/numbers.h"

union SDL_Event;

namespace zq::app {

class Runtime;

bool order_drag_pointer(Runtime&, const SDL_Event& event, f32 x, f32 y);  // true when it took the event

}  // namespace zq::app
