// A line on the error stream for each event of the keyboard and the mouse, with the option --trace-input.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

void trace_keyboard_input(Runtime&, const SDL_Event&, const char* stage, const char* route);
void trace_mouse_input(Runtime&, const SDL_Event&, const char* stage);

}  // namespace zq::app
