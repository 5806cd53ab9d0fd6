#include "app/drawing/output/frontend-frame.h"

#include <algorithm>

#include "app/controls/pad/menu-prompts.h"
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
#include "app/screens/frontend/pictures/phone-menu.h"
#include "app/screens/frontend/pictures/presentation-screens.h"

namespace zq::app {
namespace {

using present::world_renderer::Surface;
using ui::display_layout::MenuPiece;

void upload(Runtime& runtime, TiledTexture& layer, const Surface& picture, const u8* gamma) {
  if (layer.format != SDL_PIXELFORMAT_RGB24) {
    layer.upload_rgb24(picture, gamma, draw_pool(runtime));
    return;
  }
  const u8* pixels = picture.pixels.data();
  std::vector<u8> corrected;
  if (gamma) {
    corrected = picture.pixels;
    apply_gamma_rgb(runtime, corrected.data(), corrected.size() / 3, 3);
    pixels = corrected.data();
  }
  layer.update(pixels, static_cast<i32>(picture.width * 3), 3, 0, picture.height);
}

constexpr u32 ground_steps = 8;

// The mean colour around a corner of the ground's net, half as bright.
SDL_FColor ground_colour(const Surface& picture, u32 column, u32 row) {
  constexpr u32 samples = 8;
  const auto spot = [](u32 step, u32 sample, u32 length) {
    const u32 all = ground_steps * samples, at = step * samples + sample;
    return std::min(at > samples / 2 ? at - samples / 2 : 0, all - 1) * length / all;
  };
  u32 sums[3] = {};
  for (u32 i = 0; i < samples * samples; ++i) {
    const std::size_t x = spot(column, i % samples, picture.width), y = spot(row, i / samples, picture.height);
    for (u32 channel = 0; channel < 3; ++channel)
      sums[channel] += picture.pixels[(y * picture.width + x) * 3 + channel];
  }
  constexpr f32 full = 255.0f * samples * samples * 2;
  return {static_cast<f32>(sums[0]) / full, static_cast<f32>(sums[1]) / full, static_cast<f32>(sums[2]) / full, 1};
}

// What lies between the pieces: the colours of the whole picture without its shapes.
void draw_ground(SDL_Renderer* renderer, const Surface& picture, f32 width, f32 height) {
  std::vector<SDL_Vertex> net;
  std::vector<int> triangles;
  for (u32 row = 0; row <= ground_steps; ++row) {
    for (u32 column = 0; column <= ground_steps; ++column) {
      const int here = static_cast<int>(net.size()), below = here + static_cast<int>(ground_steps) + 1;
      net.push_back({{width * static_cast<f32>(column) / ground_steps, height * static_cast<f32>(row) / ground_steps},
                     ground_colour(picture, column, row),
                     {}});
      if (row < ground_steps && column < ground_steps)
        triangles.insert(triangles.end(), {here, here + 1, below, here + 1, below + 1, below});
    }
  }
  SDL_RenderGeometry(renderer, nullptr, net.data(), static_cast<int>(net.size()), triangles.data(),
                     static_cast<int>(triangles.size()));
}

void draw_pieces(Runtime& runtime, TiledTexture& layer, const Surface& picture, std::span<const MenuPiece> pieces) {
  const OutputLayers& layers = output_layers(runtime);
  const f32 finer_x = static_cast<f32>(layers.frontend_width) / 640,
            finer_y = static_cast<f32>(layers.frontend_height) / 480;
  SDL_Renderer* renderer = runtime.sdl.renderer;
  layer.set_scale_mode(SDL_SCALEMODE_LINEAR);
  without_logical_size(renderer, [&] {
    int width = 0, height = 0, points = 0, ignored = 0;
    if (!SDL_GetRenderOutputSize(renderer, &width, &height) ||
        !SDL_GetWindowSize(runtime.sdl.window, &points, &ignored))
      throw_present_error("SDL_GetRenderOutputSize");
    draw_ground(renderer, picture, static_cast<f32>(width), static_cast<f32>(height));
    const f32 density = static_cast<f32>(width) / static_cast<f32>(std::max(points, 1));
    for (const auto& [source, window] : pieces) {
      const SDL_FRect from{static_cast<f32>(source.x) * finer_x, static_cast<f32>(source.y) * finer_y,
                           static_cast<f32>(source.width) * finer_x, static_cast<f32>(source.height) * finer_y};
      const SDL_FRect to{static_cast<f32>(window.x) * density, static_cast<f32>(window.y) * density,
                         static_cast<f32>(window.width) * density, static_cast<f32>(window.height) * density};
      layer.draw(renderer, &from, &to);
    }
    if (!SDL_FlushRenderer(renderer)) throw_present_error("SDL_FlushRenderer");
  });
  layer.set_scale_mode(SDL_SCALEMODE_NEAREST);
}

}  // namespace

void present_front_end(Runtime& runtime, const Surface* picture) {
  SDL_Renderer* renderer = runtime.sdl.renderer;
  if (!renderer) return;
  const u64 began = frame_pacing::steady_now_ns();
  const bool given = picture != nullptr, native = given || native_frontend_shown(runtime);
  if (!picture) picture = composed_frontend_picture(runtime);
  const bool large = picture != nullptr;
  if (!picture) picture = &frontend_view(runtime).frame;
  if (!SDL_RenderClear(renderer)) throw_present_error("SDL render");

  if (!picture->pixels.empty()) {
    OutputLayers& layers = output_layers(runtime);
    TiledTexture& layer = layers.frontend_layer;
    layers.frontend_width = static_cast<i32>(picture->width);
    layers.frontend_height = static_cast<i32>(picture->height);
    layer.ensure(renderer, front_end_layer_format(runtime), layers.frontend_width, layers.frontend_height,
                 render_texture_limit(runtime), SDL_BLENDMODE_NONE);
    upload(runtime, layer, *picture, runtime.state.screen == Screen::match ? nullptr : display_gamma_table(runtime));
    if (const auto pieces = given ? std::vector<MenuPiece>{} : phone_menu_pieces(runtime); !pieces.empty()) {
      draw_pieces(runtime, layer, *picture, pieces);
      if (native) present_native_frontends_cursor(runtime);
    } else if (native) {
      draw_native_frame(renderer, layer, SDL_SCALEMODE_LINEAR);
      if (!given) present_native_frontends_cursor(runtime);
    } else if (large) {
      const SDL_FRect frame{0, 0, 640, 480};
      draw_frame(renderer, layer, SDL_SCALEMODE_LINEAR, &frame);
    } else if (!draw_accelerated_screen(runtime, layer)) {
      draw_frame(renderer, layer, standard_frame_scale_mode(runtime, layers.frontend_width));
    }
    if (!given) present_menu_prompts(runtime);
    if (!native && !end_screen_hides_cursor(runtime)) present_framed_pictures_cursor(runtime);
  }
  capture_render_target(runtime);
  show_frame(runtime, "SDL render", began);
}

}  // namespace zq::app
