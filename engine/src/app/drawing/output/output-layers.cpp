/*
 * Answers which texture formats and size limit the current renderer takes, and frees the textures
 * kept for it in the runtime's `OutputLayers`. The answers come from the renderer host, with fixed
 * values while there is none. Freeing has two scopes: the end of a match leaves the loading and
 * front-end layers alone, while a renderer about to go takes those too. Both scopes share
 * `destroy_match_layer_textures`.
 */
#include "app/drawing/output/output-layers.h"

#include "app/controls/touch/layer/touch-layer.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/full-tier/full-tier.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/state.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/renderer/renderer-host.h"

namespace zq::app {

OutputLayers& output_layers(Runtime& runtime) { return runtime.layers.make(); }

SDL_PixelFormat front_end_layer_format(Runtime& runtime) {
  const RendererHost* host = renderer_host(runtime);
  return host ? host->formats.front_end : SDL_PIXELFORMAT_RGB24;
}

SDL_PixelFormat opaque_layer_format(Runtime& runtime) {
  const RendererHost* host = renderer_host(runtime);
  return host ? host->opaque_format() : SDL_PIXELFORMAT_XRGB8888;
}

SDL_PixelFormat loading_layer_format(Runtime& runtime) {
  const RendererHost* host = renderer_host(runtime);
  return host ? host->formats.loading : SDL_PIXELFORMAT_XRGB8888;
}

u32 render_texture_limit(Runtime& runtime) {
  const RendererHost* host = renderer_host(runtime);
  return host ? host->texture_limit() : 0;
}

void destroy_match_layer_textures(OutputLayers& layers, const TouchState* touch) {
  for (TiledTexture* layer : {&layers.hud, &layers.battlefield, &layers.dialogs, &layers.settings_button,
                              &layers.settings_dialog, &layers.cursor})
    layer->reset();
  for (TiledTexture& region : layers.hud_regions) region.reset();
  touch_draw_access::forget_textures(touch);
}

void release_match_output(Runtime& runtime) {
  release_metal_state(runtime);
  // `refused` is cleared here but not in `release_renderer_textures`, which therefore does not
  // lift a refusal by itself.
  if (runtime.metal_view) runtime.metal_view->refused = false;
  destroy_match_layer_textures(output_layers(runtime), runtime.touch.get());
  free_accelerated_match_textures(runtime);
  free_full_match_state(runtime.full_presentation.get());
  free_accelerated_scene_buffers(runtime.pictures.get());  // the next match may look from the same place at another map
}

void release_renderer_textures(Runtime& runtime) {
  release_metal_state(runtime);
  destroy_match_layer_textures(output_layers(runtime), runtime.touch.get());
  free_accelerated_presentation(runtime);
  OutputLayers& layers = output_layers(runtime);
  layers.loading.reset();
  layers.frontend_layer.reset();
  // The recorded size goes with the texture, or it would describe a picture that the layer no
  // longer holds.
  layers.frontend_width = layers.frontend_height = 0;
  // The verdict holds for the probed renderer alone; once it is empty, `frame_pixelart_works` asks
  // again.
  layers.pixelart_verdict.reset();
}

}  // namespace zq::app
