// Small services that the game's own rules ask of the program.
#pragma once

#include <string>

union SDL_Event;

namespace zq::app {

class Runtime;

void note_window_activation(Runtime&, const SDL_Event&);
bool keeps_running_inactive(Runtime&);
void quit_application(Runtime&, const std::string& message);

}  // namespace zq::app
