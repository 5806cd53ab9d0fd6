/*
 * Gives the world renderer's drawers callbacks that paint through the HUD's own functions. The
 * Runtime travels as the user pointer, and the surface argument is never painted on.
 */
#include "app/match/hud/overlay-raster.h"

#include "app/core/runtime/runtime-of.h"
#include "app/match/hud/hud-paint.h"

namespace zq::app {
namespace {

void fill(void* user, const zq::Surface*, const Rect32& rect, u8 colour) {
  // Rect32 includes its right and bottom edges, hence the added 1: left 10 and right 12 make a
  // width of 3.
  fill_hud_rect(runtime_of(user), {rect.left, rect.top, rect.right - rect.left + 1, rect.bottom - rect.top + 1},
                game_colour(colour));
}

void outline(void* user, const zq::Surface* surface, const Rect32& rect, u8 colour) {
  // Inverted rectangles draw nothing. A single row or column passes, its edges then falling on
  // each other.
  if (rect.right < rect.left || rect.bottom < rect.top) return;
  for (const Rect32& edge : {Rect32{rect.left, rect.top, rect.right, rect.top},
                             {rect.left, rect.bottom, rect.right, rect.bottom},
                             {rect.left, rect.top, rect.left, rect.bottom},
                             {rect.right, rect.top, rect.right, rect.bottom}}) {
    fill(user, surface, edge, colour);
  }
}

}  // namespace

present::world_renderer::OverlayRaster source_overlay_raster(Runtime& runtime) {
  present::world_renderer::OverlayRaster raster;
  raster.user = &runtime;
  raster.rect_outline = outline;
  raster.fill_rect = fill;
  raster.text = [](void* user, const zq::Surface*, const char* text, i32 x, i32 y) {
    draw_hud_label(runtime_of(user), x, y, text, hud_colour::plain);
  };
  return raster;
}

}  // namespace zq::app
