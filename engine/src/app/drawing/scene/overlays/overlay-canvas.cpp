/*
 * Turns fixed-point map positions into pixels of a picture and draws lines, frames, filled squares
 * and sprites there. Points are projected first and the resulting pixels handed to the draw
 * functions, which treat the whole surface as their target. Colours come from the match's palette;
 * interface colours take one more step, through a table that is loaded on first use and kept with
 * the match models.
 */
#include "app/drawing/scene/overlays/overlay-canvas.h"

#include <cmath>
#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/world-pixels.h"
#include "app/match/hud/active-palette.h"

namespace zq::app {
namespace {

// The target points into the surface's own pixels, so it is good only until they are resized.
WorldTarget whole(present::world_renderer::Surface& surface) {
  const i32 width = static_cast<i32>(surface.width), height = static_cast<i32>(surface.height);
  return {surface.pixels.data(), width, height, {0, 0, width, height}, 0, height};
}

}  // namespace

present::world_renderer::ScreenPoint project_match_point(const present::world_renderer::BattlefieldViewport& view,
                                                         const FixedVec3& point) {
  // A scale of zero or less counts as 1, so an unset viewport still maps one map pixel to one
  // screen pixel.
  const f64 scale = view.scale > 0 ? f64{view.scale} : 1;
  const auto on_screen = [scale](i32 map, i32 corner) { return static_cast<i32>(std::lround((map - corner) * scale)); };
  // The shift by 16 drops the fraction. With map_x 40, screen_x 10 and scale 2, an x of 100.75
  // becomes 100 and lands on 10 + 120 = 130. A height of 20 moves the point up by 20 pixels at
  // that scale.
  return {view.screen_x + on_screen(point.x >> 16, view.map_x),
          view.screen_y + on_screen(point.z >> 16, view.map_y) -
              static_cast<i32>(std::lround(scale * (point.y >> 16) * 0.5))};
}

present::world_renderer::ScreenPoint project_match_point(const Runtime& runtime,
                                                         const present::world_renderer::BattlefieldViewport& view,
                                                         const FixedVec3& point) {
  return frame_painter(runtime) == FramePainter::metal_view ? metal_project_point(runtime, view, point)
                                                            : project_match_point(view, point);
}

RgbColour palette_rgb(Runtime& runtime, u8 index) {
  const PaletteEntry& entry = match_models(runtime).palette[index];
  return {entry.red, entry.green, entry.blue};
}

u8 ui_colour_index(Runtime& runtime, u8 colour) {
  auto& colours = match_models(runtime).ui_colours;
  if (!colours) colours = load_game_colours(runtime.assets).interface;
  return (*colours)[colour];
}

RgbColour ui_colour_rgb(Runtime& runtime, u8 colour) { return palette_rgb(runtime, ui_colour_index(runtime, colour)); }

void draw_match_line(present::world_renderer::Surface& surface, const LineDraw& line) {
  // One end behind the camera drops the whole line, since that end has no pixel to draw towards.
  if (line.x0 != behind_the_camera && line.x1 != behind_the_camera) draw_world_line(whole(surface), line);
}

void draw_match_frame(present::world_renderer::Surface& surface, const Rect32& frame, const RgbColour& colour) {
  draw_match_line(surface, {frame.left, frame.top, frame.right, frame.top, colour, 0});
  draw_match_line(surface, {frame.right, frame.top, frame.right, frame.bottom, colour, 0});
  draw_match_line(surface, {frame.right, frame.bottom, frame.left, frame.bottom, colour, 0});
  draw_match_line(surface, {frame.left, frame.bottom, frame.left, frame.top, colour, 0});
}

void fill_match_rect(present::world_renderer::Surface& surface, const SquareDraw& rect) {
  fill_world_square(whole(surface), rect);
}

void draw_match_sprite(present::world_renderer::Surface& surface, const SpritePlacement& sprite,
                       const present::world_renderer::PaletteBytes& palette) {
  draw_world_sprite(whole(surface), sprite, palette);
}

}  // namespace zq::app
