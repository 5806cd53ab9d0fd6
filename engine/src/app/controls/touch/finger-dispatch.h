// Fingers on a screen, and a mouse or a pen on the controls that are there for them.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;
struct TouchState;

bool take_touch_event(Runtime&, const SDL_Event&, bool& running);
void tick_touch(Runtime&);
void touch_match_started(Runtime&);

}  // namespace zq::app
