/*
 * Draws the current cursor frame over the picture as a small texture layer of its own. Each call
 * renders the frame to palette indices and a mask, turns them into 32-bit words, applies the gamma
 * table if there is one, then uploads and draws the layer. Without a frame, or when it cannot be
 * rendered, nothing is drawn.
 */
#include "app/drawing/output/pixels/software-cursor.h"

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/frame-drawing.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/pixels/layer-scaling.h"
#include "app/drawing/output/pixels/pixel-conversions.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/match/view/pointer/game-cursors.h"

namespace zq::app {

void present_software_cursor(Runtime& runtime) {
  const formats::gaf::Frame* frame = shown_cursor_frame(runtime);
  if (!frame) return;
  const auto rendered = formats::gaf::render_normal(*frame);
  if (!rendered) return;
  const formats::gaf::RenderedFrame& picture = *rendered.value;
  const auto& palette = game_cursors(runtime).palette;

  // The words start at zero, which is fully transparent in ARGB8888, so pixels outside the mask
  // stay see-through.
  std::vector<u32> words(picture.pixels.size());
  for (std::size_t i = 0; i < words.size(); ++i) {
    const u8* colour = &palette[picture.pixels[i] * std::size_t{4}];
    if (picture.mask[i]) pack_rgb24_row(&words[i], colour, 1);
  }
  if (const u8* gamma = display_gamma_table(runtime))
    gamma_xrgb_row(words.data(), static_cast<u32>(words.size()), gamma);

  TiledTexture& layer = output_layers(runtime).cursor;
  layer.ensure(runtime.sdl.renderer, SDL_PIXELFORMAT_ARGB8888, picture.width, picture.height,
               render_texture_limit(runtime), SDL_BLENDMODE_BLEND);
  // All rows go up each time, since `ensure` may just have made textures with undefined pixels.
  layer.update(words.data(), picture.width * 4, 4, 0, static_cast<u32>(picture.height));
  // The origin is the point of the picture that lies on the pointer: pointer 100 and origin 4 put
  // the left edge at 96.
  const SDL_FRect place{runtime.state.pointer_x - static_cast<f32>(picture.origin_x),
                        runtime.state.pointer_y - static_cast<f32>(picture.origin_y), static_cast<f32>(picture.width),
                        static_cast<f32>(picture.height)};
  const bool smooth = native_density_window(runtime.sdl.window) && runtime.state.screen != Screen::match;
  draw_frame(runtime.sdl.renderer, layer, smooth ? SDL_SCALEMODE_LINEAR : one_to_one_scale_mode(runtime), &place);
}

}  // namespace zq::app
