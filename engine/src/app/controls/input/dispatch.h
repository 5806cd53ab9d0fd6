// Dispatch: an event goes to the first who takes it.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

void dispatch_event(Runtime& runtime, SDL_Event& event, bool& running);  // clears `running` to end the program

}  // namespace zq::app
