// A right press that pulls the map along, or becomes an order when it is released where it began.
#pragma once

#include "base/numbers.h"

union SDL_Event;

namespace zq::app {

class Runtime;

bool begin_match_right_drag(Runtime&, f32 x, f32 y);
void cancel_match_right_drag(Runtime&);
bool follow_match_right_drag(Runtime&, const SDL_Event& event);  // true when it took the event

}  // namespace zq::app
