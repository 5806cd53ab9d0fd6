/*
 * Sets up the front end's output and draws its frames. Each render() makes the layer first if it
 * has no pieces, then rebuilds the surface, then presents it. The loading and match screens don't
 * trigger that setup, and a windowless run leaves at once.
 */
#include "app/output/render.h"

#include "app/frontend/presentation-screens.h"
#include "app/frontend/screen-loading.h"
#include "app/output/frame-drawing.h"
#include "app/output/output-layers.h"
#include "app/output/present-error.h"
#include "app/output/software-layers.h"
#include "app/runtime/runtime.h"
#include "app/settings/apply-settings.h"

namespace zq::app {
namespace {

constexpr i32 frame_width = 640, frame_height = 480;  // of the front end

// Clears the match layout, so no placement from a match carries over, and then fits 640 by 480 to
// the window. The native front end is stretched to fill it; the other follows the menu scaling
// setting. A refusal throws before the layer is touched.
void apply_frontend_mode(Runtime& runtime) {
  SDL_Renderer* renderer = runtime.sdl.renderer;
  runtime.layout = {};
  const bool fitted =
      native_frontend_shown(runtime)
          ? SDL_SetRenderLogicalPresentation(renderer, frame_width, frame_height, SDL_LOGICAL_PRESENTATION_STRETCH)
          : set_frame_presentation(renderer, menu_scaling(runtime), frame_width, frame_height);
  if (!fitted) throw_present_error("SDL logical presentation");

  OutputLayers& layers = output_layers(runtime);
  layers.frontend_layer.ensure(renderer, front_end_layer_format(runtime), frame_width, frame_height,
                               render_texture_limit(runtime), SDL_BLENDMODE_NONE);
  layers.frontend_width = frame_width;
  layers.frontend_height = frame_height;
}

}  // namespace

void take_renderer_names(Runtime&, RendererHost*) {}

void apply_output_mode(Runtime& runtime) {
  // A match has its own layout, which apply_frontend_mode would wipe.
  if (!runtime.sdl.renderer || runtime.state.screen == Screen::match) return;
  apply_frontend_mode(runtime);
}

void render(Runtime& runtime) {
  if (runtime.options.windowless_control) return;
  const Screen screen = runtime.state.screen;
  if (runtime.sdl.renderer && output_layers(runtime).frontend_layer.pieces.empty() && screen != Screen::loading &&
      screen != Screen::match) {
    apply_output_mode(runtime);
  }
  rebuild_surface(runtime);
  // The loading screen still gets its surface rebuilt, but isn't presented from here.
  if (screen != Screen::loading) present_front_end(runtime);
}

// False tells the caller that the event wasn't used up and still needs handling.
bool take_render_event(Runtime&, const SDL_Event&) { return false; }
bool take_full_screen_event(Runtime&, const SDL_Event&) { return false; }

}  // namespace zq::app
