// Events of the system that no other part of the program took.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

void handle_sdl_event(Runtime&, const SDL_Event&, bool& running);

}  // namespace zq::app
