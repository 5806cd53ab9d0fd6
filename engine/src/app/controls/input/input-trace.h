// With the option --trace-input, a line on the error stream for each event of the keyboard and the mouse, and for what
// the mouse does in a match.
#pragma once

#include "base/numbers.h"

union SDL_Event;

namespace zq::app {

class Runtime;

void trace_keyboard_input(Runtime&, const SDL_Event&, const char* stage, const char* route);
void trace_mouse_input(Runtime&, const SDL_Event&, const char* stage);
void trace_match_hover(Runtime&, f32 x, f32 y);
void trace_match_press(Runtime&, u8 button);
void trace_match_release(Runtime&, f32 x, f32 y, bool click);  // else a drag
void trace_match_click(Runtime&);                              // what has become of it

}  // namespace zq::app
