// Quitting: how the program is told to end.
#pragma once

#include <string>

struct SDL_Window;

namespace zq::app {

struct RunState;

// After this frame. A message is shown before it goes.
void quit_application(RunState&, SDL_Window*, const std::string& message);

}  // namespace zq::app
