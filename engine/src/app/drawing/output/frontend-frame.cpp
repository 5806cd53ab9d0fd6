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

// What lies between the pieces: the colours of the picture without its shapes, half as bright.
struct Ground {
  SDL_FColor top, foot;
  f32 height;

  SDL_FColor at(f32 y, f32 alpha) const {
    const auto mix = [&](f32 a, f32 b) { return a + (b - a) * y / height; };
    return {mix(top.r, foot.r), mix(top.g, foot.g), mix(top.b, foot.b), alpha};
  }
};

SDL_FColor mean_colour(const Surface& picture, u32 first_row, u32 last_row) {
  constexpr u32 samples = 32;
  u32 sums[3] = {};
  for (u32 i = 0; i < samples * samples; ++i) {
    const std::size_t x = i % samples * picture.width / samples,
                      y = first_row + i / samples * (last_row - first_row) / samples;
    for (u32 channel = 0; channel < 3; ++channel)
      sums[channel] += picture.pixels[(y * picture.width + x) * 3 + channel];
  }
  constexpr f32 full = 255.0f * samples * samples * 2;
  return {static_cast<f32>(sums[0]) / full, static_cast<f32>(sums[1]) / full, static_cast<f32>(sums[2]) / full, 1};
}

Ground ground_of(const Surface& picture, f32 height) {
  return {mean_colour(picture, 0, picture.height / 2), mean_colour(picture, picture.height / 2, picture.height),
          height};
}

// Where all that the pieces show stands on one colour, in which they disappear.
Ground plain_ground(const Surface& picture, const ui::display_layout::Rect& panel, f32 height) {
  constexpr i32 border = 5;
  const u32 x = static_cast<u32>(std::clamp(panel.x + border, 0, 639)) * picture.width / 640,
            top = static_cast<u32>(std::clamp(panel.y + border, 0, 478)) * picture.height / 480,
            end = static_cast<u32>(std::clamp(panel.y + panel.height - border, 0, 480)) * picture.height / 480;
  f32 sums[3] = {}, rows = 0;
  for (u32 y = top; y < std::max(end, top + 1); ++y, ++rows)
    for (std::size_t i = 0; i < 3; ++i)
      sums[i] += static_cast<f32>(picture.pixels[(std::size_t{y} * picture.width + x) * 3 + i]);
  const f32 full = 255 * rows;
  const SDL_FColor colour{sums[0] / full, sums[1] / full, sums[2] / full, 1};
  return {colour, colour, height};
}

// From the edge that goes from `a` to `b`, where the ground hides all, to the same edge moved by `inwards`.
void draw_ground(SDL_Renderer* renderer, const Ground& ground, SDL_FPoint a, SDL_FPoint b, SDL_FPoint inwards,
                 f32 alpha_there = 0) {
  const SDL_FPoint c{a.x + inwards.x, a.y + inwards.y}, d{b.x + inwards.x, b.y + inwards.y};
  const SDL_Vertex corners[] = {{a, ground.at(a.y, 1), {}},
                                {b, ground.at(b.y, 1), {}},
                                {c, ground.at(c.y, alpha_there), {}},
                                {d, ground.at(d.y, alpha_there), {}}};
  constexpr int triangles[] = {0, 1, 2, 1, 2, 3};
  SDL_RenderGeometry(renderer, nullptr, corners, std::size(corners), triangles, std::size(triangles));
}

// So that all looks like one picture. The heading, above all else, passes into the ground more slowly; what may be
// written at the top of another piece is spared.
void fade_edges(SDL_Renderer* renderer, const Ground& ground, const SDL_FRect& piece, f32 density, bool heading,
                bool captions) {
  const f32 edge = 3 * density, right = piece.x + piece.w, foot = piece.y + piece.h;
  draw_ground(renderer, ground, {piece.x, foot}, {right, foot}, {0, heading ? -piece.h / 5 : -edge});
  if (!heading) draw_ground(renderer, ground, {piece.x, piece.y}, {right, piece.y}, {0, captions ? density : edge});
  if (piece.x > 0) draw_ground(renderer, ground, {piece.x, piece.y}, {piece.x, foot}, {edge, 0});
  draw_ground(renderer, ground, {right, piece.y}, {right, foot}, {heading ? -piece.w / 8 : -edge, 0});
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
    const f32 density = static_cast<f32>(width) / static_cast<f32>(std::max(points, 1));
    const auto panel = plain_phone_menu(runtime);
    const Ground ground =
        panel ? plain_ground(picture, *panel, static_cast<f32>(height)) : ground_of(picture, static_cast<f32>(height));
    const Screen screen = runtime.state.screen;
    const bool captions = screen != Screen::main_menu && screen != Screen::single_player;
    SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_BLEND);
    draw_ground(renderer, ground, {0, 0}, {static_cast<f32>(width), 0}, {0, ground.height}, 1);
    for (const auto& [source, window] : pieces) {
      const SDL_FRect from{static_cast<f32>(source.x) * finer_x, static_cast<f32>(source.y) * finer_y,
                           static_cast<f32>(source.width) * finer_x, static_cast<f32>(source.height) * finer_y};
      const SDL_FRect to{static_cast<f32>(window.x) * density, static_cast<f32>(window.y) * density,
                         static_cast<f32>(window.width) * density, static_cast<f32>(window.height) * density};
      layer.draw(renderer, &from, &to);
      if (panel) continue;
      constexpr i32 low = 60;
      const bool heading = window.y == 0 && (source.y == 0 || source.height < low);
      fade_edges(renderer, ground, to, density, heading, captions);
    }
    SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_NONE);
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
  if (!SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255) || !SDL_RenderClear(renderer)) throw_present_error("SDL render");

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
    if (!native && !end_screen_hides_cursor(runtime.endgame.get(), runtime.state))
      present_framed_pictures_cursor(runtime);
  }
  capture_render_target(runtime);
  show_frame(runtime, "SDL render", began);
}

}  // namespace zq::app
