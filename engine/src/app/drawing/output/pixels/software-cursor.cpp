#include "app/drawing/output/pixels/software-cursor.h"

#include <cmath>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/frame-drawing.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/pixels/layer-scaling.h"
#include "app/drawing/output/pixels/pixel-conversions.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/output/window/present-error.h"
#include "app/match/view/pointer/game-cursors.h"

namespace zq::app {
namespace {

// `pixel`: the size of one of its own.
void present_cursor(Runtime& runtime, SDL_FPoint pointer, SDL_FPoint pixel) {
  const formats::gaf::Frame* frame = shown_cursor_frame(runtime);
  if (!frame) return;
  const auto rendered = formats::gaf::render_normal(*frame);
  if (!rendered) return;
  const formats::gaf::RenderedFrame& picture = *rendered.value;
  const auto& palette = game_cursors(runtime).palette;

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
  layer.update(words.data(), picture.width * 4, 4, 0, static_cast<u32>(picture.height));
  const SDL_FRect place{pointer.x - static_cast<f32>(picture.origin_x) * pixel.x,
                        pointer.y - static_cast<f32>(picture.origin_y) * pixel.y,
                        static_cast<f32>(picture.width) * pixel.x, static_cast<f32>(picture.height) * pixel.y};
  const bool smooth = native_density_window(runtime.sdl.window) && runtime.state.screen != Screen::match;
  draw_frame(runtime.sdl.renderer, layer, smooth ? SDL_SCALEMODE_LINEAR : one_to_one_scale_mode(runtime), &place);
}

}  // namespace

void present_software_cursor(Runtime& runtime) {
  present_cursor(runtime, {runtime.state.pointer_x, runtime.state.pointer_y}, {1, 1});
}

void present_stretched_frames_cursor(Runtime& runtime) {
  int width = 0, height = 0, frame_width = 0, frame_height = 0;
  SDL_RendererLogicalPresentation mode{};
  SDL_Renderer* renderer = runtime.sdl.renderer;
  if (!SDL_GetRenderOutputSize(renderer, &width, &height) || width <= 0 ||
      !SDL_GetRenderLogicalPresentation(renderer, &frame_width, &frame_height, &mode) || frame_height <= 0) {
    return;
  }
  const f32 narrowing = static_cast<f32>(height) * static_cast<f32>(frame_width) /
                        (static_cast<f32>(width) * static_cast<f32>(frame_height));
  present_cursor(runtime, {runtime.state.pointer_x, runtime.state.pointer_y}, {narrowing, 1});
}

void present_framed_pictures_cursor(Runtime& runtime) {
  constexpr f32 largest_cursor = 48;
  SDL_Renderer* renderer = runtime.sdl.renderer;
  int width = 0, height = 0;
  SDL_RendererLogicalPresentation mode{};
  SDL_FRect shown{};
  if (!SDL_GetRenderLogicalPresentation(renderer, &width, &height, &mode) || width <= 0 || height <= 0 ||
      !SDL_GetRenderLogicalPresentationRect(renderer, &shown)) {
    return;
  }
  const f32 x = std::floor(runtime.state.pointer_x), y = std::floor(runtime.state.pointer_y);
  const bool whole = x >= largest_cursor && y >= largest_cursor && x < static_cast<f32>(width) - largest_cursor &&
                     y < static_cast<f32>(height) - largest_cursor;
  if (whole) return;
  const SDL_FPoint pixel{shown.w / static_cast<f32>(width), shown.h / static_cast<f32>(height)};
  without_logical_size(renderer, [&] {
    present_cursor(runtime, {shown.x + x * pixel.x, shown.y + y * pixel.y}, pixel);
    if (!SDL_FlushRenderer(renderer)) throw_present_error("SDL_FlushRenderer");
  });
}

}  // namespace zq::app
