/*
 * Picks the pixel format and size limit for the textures of the output, and lets them go again.
 * The limit and the opaque format are asked of the current renderer and window at each call, so
 * they follow a change of either.
 */
#include "app/output/output-layers.h"

#include <algorithm>
#include <string_view>

#include "app/runtime/runtime.h"

namespace zq::app {

OutputLayers& output_layers(Runtime& runtime) { return runtime.layers.make(); }

SDL_PixelFormat front_end_layer_format(Runtime&) { return SDL_PIXELFORMAT_RGB24; }

SDL_PixelFormat opaque_layer_format(Runtime& runtime) {
  const auto& sdl = runtime.sdl;
  const char* name = sdl.renderer ? SDL_GetRendererName(sdl.renderer) : nullptr;
  // RGB565 is chosen only when the software renderer draws to a window of that same format, which
  // spares it a conversion on each copy. Other cases get 32 bits.
  const bool narrow = name && sdl.window && std::string_view{name} == SDL_SOFTWARE_RENDERER &&
                      SDL_GetWindowPixelFormat(sdl.window) == SDL_PIXELFORMAT_RGB565;
  return narrow ? SDL_PIXELFORMAT_RGB565 : SDL_PIXELFORMAT_XRGB8888;
}

// Zero comes back when there is no renderer or when it reports no limit; a negative value is
// raised to zero.
u32 render_texture_limit(Runtime& runtime) {
  if (!runtime.sdl.renderer) return 0;
  const Sint64 limit = SDL_GetNumberProperty(SDL_GetRendererProperties(runtime.sdl.renderer),
                                             SDL_PROP_RENDERER_MAX_TEXTURE_SIZE_NUMBER, 0);
  return static_cast<u32>(std::max<Sint64>(limit, 0));
}

void destroy_match_layers(Runtime& runtime) {
  OutputLayers& layers = output_layers(runtime);
  for (TiledTexture* layer : {&layers.hud, &layers.battlefield, &layers.panel, &layers.dialogs, &layers.cursor})
    layer->reset();
}

// Call this while the renderer still lives, since SDL frees a renderer's textures with it. The
// front end's layer is made again by render() once it has no pieces.
void release_renderer_textures(Runtime& runtime) {
  destroy_match_layers(runtime);
  OutputLayers& layers = output_layers(runtime);
  layers.frontend_layer.reset();
  layers.frontend_width = layers.frontend_height = 0;
  layers.pixelart_verdict.reset();
}

}  // namespace zq::app
