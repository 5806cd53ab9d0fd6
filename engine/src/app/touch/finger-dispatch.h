// Fingers on a screen.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

bool take_touch_event(Runtime&, const SDL_Event&, bool& running);
void tick_touch(Runtime&);

}  // namespace zq::app
