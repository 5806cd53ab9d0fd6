// Layer scaling: how smooth the layers of a frame are drawn, by what the renderer can do and the player wants.
#pragma once

#include <SDL3/SDL.h>

#include "base/numbers.h"

struct SDL_Renderer;
struct SDL_Window;
namespace zq::ui::display_layout {
struct MatchLayout;
}

namespace zq::app {

class Runtime;
struct OutputLayers;
struct RenderRun;
struct SdlObjects;

// For layers that have a pixel for each of the canvas.
SDL_ScaleMode one_to_one_scale_mode(Runtime&);
bool native_density_window(SDL_Window*);
f64 match_display_density(const ui::display_layout::MatchLayout&,
                          const SdlObjects&);  // pixels of the window to one of the canvas
SDL_ScaleMode standard_frame_scale_mode(Runtime&, i32 frame_width);
// Whether SDL's scaling of pixel art can be trusted with this renderer.
bool frame_pixelart_works(OutputLayers&, const RenderRun*, SDL_Renderer*);
// Draws two pixels over five and looks at the seam. The render target becomes `restore` again.
bool probe_pixelart(SDL_Renderer* renderer, SDL_Texture* restore);

}  // namespace zq::app
