// What the system tells a program that it sends to sleep.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

void install_lifecycle_watch(Runtime&);
void remove_lifecycle_watch(Runtime&);
bool take_lifecycle_event(Runtime&, const SDL_Event&);

}  // namespace zq::app
