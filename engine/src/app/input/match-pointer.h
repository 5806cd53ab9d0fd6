// The pointer in a match: presses, drags and releases over the battlefield and its panels.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

bool take_match_pointer(Runtime&, const SDL_Event&);  // false outside a match

}  // namespace zq::app
