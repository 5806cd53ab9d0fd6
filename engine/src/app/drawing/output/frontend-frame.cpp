/*
 * Takes one front-end picture through upload, drawing, capture and present. The picture is the
 * caller's, else the composed one, else the front end's own frame, and that choice helps decide
 * the scaling: over the whole window, over the logical frame, or by the accelerated screen with a
 * plain drawing as fallback. It is uploaded into the shared frontend_layer, and its size is noted
 * in the output layers.
 */
#include "app/drawing/output/frontend-frame.h"

#include "app/core/clocks/frame-pacer.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/drawing/accelerated/accelerated-screen.h"
#include "app/drawing/output/frame-drawing.h"
#include "app/drawing/output/frame-end.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/pixels/layer-scaling.h"
#include "app/drawing/output/pixels/software-cursor.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/output/window/present-error.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"

namespace zq::app {
namespace {

using present::world_renderer::Surface;

void upload(Runtime& runtime, TiledTexture& layer, const Surface& picture, const u8* gamma) {
  if (layer.format != SDL_PIXELFORMAT_RGB24) {
    layer.upload_rgb24(picture, gamma, draw_pool(runtime));
    return;
  }
  const u8* pixels = picture.pixels.data();
  std::vector<u8> corrected;
  // The correction works on a copy, so the picture itself stays uncorrected. Here gamma only says
  // whether to correct; apply_gamma_rgb gets the runtime, not this table.
  if (gamma) {
    corrected = picture.pixels;
    apply_gamma_rgb(runtime, corrected.data(), corrected.size() / 3, 3);
    pixels = corrected.data();
  }
  layer.update(pixels, static_cast<i32>(picture.width * 3), 3, 0, picture.height);
}

}  // namespace

void present_front_end(Runtime& runtime, const Surface* picture) {
  SDL_Renderer* renderer = runtime.sdl.renderer;
  if (!renderer) return;
  const u64 began = frame_pacing::steady_now_ns();
  // A given picture counts as native whatever the front end shows, and given is kept apart because
  // the cursor is left out for it.
  const bool given = picture != nullptr, native = given || native_frontend_shown(runtime);
  if (!picture) picture = composed_frontend_picture(runtime);
  const bool large = picture != nullptr;
  if (!picture) picture = &frontend_view(runtime).frame;
  if (!SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255) || !SDL_RenderClear(renderer)) throw_present_error("SDL render");

  // An empty picture is no error: the cleared black window is still captured and shown.
  if (!picture->pixels.empty()) {
    OutputLayers& layers = output_layers(runtime);
    TiledTexture& layer = layers.frontend_layer;
    layers.frontend_width = static_cast<i32>(picture->width);
    layers.frontend_height = static_cast<i32>(picture->height);
    layer.ensure(renderer, front_end_layer_format(runtime), layers.frontend_width, layers.frontend_height,
                 render_texture_limit(runtime), SDL_BLENDMODE_NONE);
    upload(runtime, layer, *picture, runtime.state.screen == Screen::match ? nullptr : display_gamma_table(runtime));
    if (native) {
      draw_native_frame(renderer, layer, SDL_SCALEMODE_LINEAR);
      if (!given) present_native_frontends_cursor(runtime);
    } else if (large) {
      int width = 640, height = 480;  // a match that ended is as large as its window
      SDL_RendererLogicalPresentation mode{};
      if (!SDL_GetRenderLogicalPresentation(renderer, &width, &height, &mode))
        throw_present_error("SDL_GetRenderLogicalPresentation");
      const SDL_FRect frame{0, 0, static_cast<f32>(width), static_cast<f32>(height)};
      draw_frame(renderer, layer, SDL_SCALEMODE_LINEAR, &frame);
    } else if (!draw_accelerated_screen(runtime, layer)) {
      // Reached when the accelerated screen reports that it did not draw the layer.
      draw_frame(renderer, layer, standard_frame_scale_mode(runtime, layers.frontend_width));
    }
  }
  capture_render_target(runtime);
  show_frame(runtime, "SDL render", began);
}

}  // namespace zq::app
