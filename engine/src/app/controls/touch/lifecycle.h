// What the system tells a program that it sends to sleep.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

// Some systems stop the program before it could take these events from the queue, so it acts as they are posted.
void install_lifecycle_watch(Runtime&);
void remove_lifecycle_watch(Runtime&);
bool take_lifecycle_event(const SDL_Event&);  // from the queue, where nothing is left to do

}  // namespace zq::app
