// The camera director's panel over a match.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

bool take_cinematic_pointer_event(Runtime&, const SDL_Event&);
void poll_cinematic_panel(Runtime&);

}  // namespace zq::app
