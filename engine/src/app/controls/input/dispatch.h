// Dispatch: an event goes to the first who takes it.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

// Both clear `running` to end the program.
void dispatch_events(Runtime& runtime, bool& running);  // all that have come
void dispatch_event(Runtime& runtime, SDL_Event& event, bool& running);

}  // namespace zq::app
