// Dispatch: an event goes to the first who takes it.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

// All clear `running` to end the program.
void dispatch_events(Runtime& runtime, bool& running);  // all that have come
void dispatch_event(Runtime& runtime, SDL_Event& event, bool& running);
void handle_sdl_event(Runtime& runtime, const SDL_Event& event, bool& running);  // what no other route takes

}  // namespace zq::app
