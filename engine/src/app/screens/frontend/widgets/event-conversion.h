// Where on the frame a pointer is that the system reports on the window.
#pragma once

#include "base/numbers.h"

union SDL_Event;
struct SDL_Renderer;

namespace zq::app {

class Runtime;

// Window to frame coordinates; false when the event lies outside.
bool convert_event_to_frame(Runtime&, SDL_Event& event);
bool frame_to_window(SDL_Renderer* renderer, f32 x, f32 y, f32* window_x, f32* window_y);  // the way back

}  // namespace zq::app
