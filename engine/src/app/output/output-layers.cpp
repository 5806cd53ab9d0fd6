#include "app/output/output-layers.h"

#include <algorithm>

#include "app/output/draw-jobs.h"
#include "app/runtime/runtime.h"

namespace zq::app {

OutputLayers& output_layers(Runtime& runtime) { return runtime.layers.make(); }

SDL_PixelFormat front_end_layer_format(Runtime&) { return SDL_PIXELFORMAT_RGB24; }

u32 render_texture_limit(Runtime& runtime) {
  if (!runtime.sdl.renderer) return 0;
  const Sint64 limit = SDL_GetNumberProperty(SDL_GetRendererProperties(runtime.sdl.renderer),
                                             SDL_PROP_RENDERER_MAX_TEXTURE_SIZE_NUMBER, 0);
  return static_cast<u32>(std::max<Sint64>(limit, 0));
}

void release_renderer_textures(Runtime& runtime) {
  OutputLayers& layers = output_layers(runtime);
  layers.frontend_layer.reset();
  layers.frontend_width = layers.frontend_height = 0;
  layers.pixelart_verdict.reset();
}

}  // namespace zq::app
