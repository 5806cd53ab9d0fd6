// Layer scaling: how smooth the layers of a frame are drawn, by what the renderer can do and the player wants.
#pragma once

#include <SDL3/SDL.h>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

// For layers that have a pixel for each of the canvas.
SDL_ScaleMode one_to_one_scale_mode(Runtime&);
bool native_density_window(const Runtime&);
f64 match_display_density(Runtime&);  // pixels of the window to one of the canvas
SDL_ScaleMode standard_frame_scale_mode(Runtime&, i32 frame_width);
// Whether SDL's scaling of pixel art can be trusted with this renderer.
bool frame_pixelart_works(Runtime&);
// Draws two pixels over five and looks at the seam. The render target becomes `restore` again.
bool probe_pixelart(SDL_Renderer* renderer, SDL_Texture* restore);

}  // namespace zq::app
