// The pointer in a match: presses, drags and releases over the battlefield and its panels.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

bool take_match_pointer(Runtime&, const SDL_Event&);  // false outside a match
void turn_match_wheel(Runtime&, const SDL_Event& event);  // zooms at the pointer

}  // namespace zq::app
