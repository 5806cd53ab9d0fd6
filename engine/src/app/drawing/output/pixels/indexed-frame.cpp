/*
 * Turns an 8-bit frame into 32-bit words by way of its palette, and shows it in the window. The
 * words go straight into the locked loading texture, which is drawn over a black background by the
 * accelerated way, or by plain SDL drawing where that declines. The software cursor comes last
 * before the capture and the present.
 */
#include "app/drawing/output/pixels/indexed-frame.h"

#include <array>

#include "app/core/clocks/frame-pacer.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-screen.h"
#include "app/drawing/accelerated/render-tier.h"
#include "app/drawing/output/frame-drawing.h"
#include "app/drawing/output/frame-end.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/pixels/layer-scaling.h"
#include "app/drawing/output/pixels/software-cursor.h"
#include "app/drawing/output/window/present-error.h"
#include "app/drawing/output/window/session-display.h"

namespace zq::app {
namespace {

void fill(SDL_Texture* texture, const IndexedFrame& frame, const Palette& palette) {
  std::array<u32, 256> words;
  for (std::size_t i = 0; i < words.size(); ++i) {
    const PaletteEntry& colour = palette[i];
    // Red 1, green 2 and blue 3 become 0xFF010203. Building the table once leaves a single lookup
    // for each pixel.
    words[i] = 0xFF000000 | static_cast<u32>(colour.red) << 16 | static_cast<u32>(colour.green) << 8 | colour.blue;
  }
  void* texels = nullptr;
  int pitch = 0;
  if (!SDL_LockTexture(texture, nullptr, &texels, &pitch)) throw_present_error("SDL_LockTexture");
  for (i32 y = 0; y < frame.height; ++y) {
    // Frame and texture each have their own pitch, so both row starts are computed anew instead of
    // running on.
    const u8* in = frame.pixels + static_cast<std::ptrdiff_t>(y) * frame.pitch;
    auto* out = reinterpret_cast<u32*>(static_cast<u8*>(texels) + static_cast<std::ptrdiff_t>(y) * pitch);
    for (i32 x = 0; x < frame.width; ++x) out[x] = words[in[x]];
  }
  SDL_UnlockTexture(texture);
}

}  // namespace

void present_indexed_frame(Runtime& runtime, const IndexedFrame& frame, const Palette& palette) {
  SDL_Renderer* renderer = runtime.sdl.renderer;
  // A pitch below the width would make the rows overlap, so such a frame is dropped like an empty
  // one.
  if (!renderer || !frame.pixels || frame.width <= 0 || frame.height <= 0 || frame.pitch < frame.width) return;
  update_render_tier(runtime);
  TiledTexture& layer = output_layers(runtime).loading;
  layer.ensure(renderer, loading_layer_format(runtime), frame.width, frame.height, 0, SDL_BLENDMODE_NONE);
  const u64 began = frame_pacing::steady_now_ns();
  // Only the first piece is filled, so the layer has to consist of one texture.
  fill(layer.pieces.front().get(), frame, palette);
  if (!SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255) || !SDL_RenderClear(renderer)) throw_present_error("SDL render");
  if (!draw_accelerated_screen(runtime, layer))
    draw_frame(renderer, layer, standard_frame_scale_mode(runtime, frame.width));
  present_software_cursor(runtime);
  capture_render_target(runtime);
  show_frame(runtime, "SDL_RenderPresent", began);
}

}  // namespace zq::app
