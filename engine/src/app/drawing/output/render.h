// Output: the window, its renderer, and the pictures that go there each frame.
#pragma once

#include "base/numbers.h"

union SDL_Event;

namespace zq::app {

class Runtime;
struct RendererHost;

// `host` belongs to the start, and makes another renderer when this one fails.
void take_renderer_names(Runtime&, RendererHost* host);
// Fits the renderer to the open screen: a frame of the front end, or the layout of a match.
void apply_output_mode(Runtime&);
void lay_out_match(Runtime&, i32 width, i32 height);  // on a canvas of that size
// The same for a screen that has just been opened: the pointer stays where it is in the window.
void switch_output_mode(Runtime&);
void render(Runtime&);
bool take_full_screen_event(Runtime&, const SDL_Event&);

}  // namespace zq::app
