/*
 * Paints shaded areas, text and pictures for boards that are laid out in fixed units and hang from
 * the upper right corner of the overlay area. Each drawing function turns its board position into
 * target pixels with board_canvas and cuts off what would pass the right edge. Nothing is kept
 * between calls: target, scale and palette come from the runtime each time. Rectangles include
 * their right and bottom units, so their far corner is converted from one unit further on.
 */
#include "app/battle-panels/board-paint.h"

#include <algorithm>
#include <cmath>

#include "app/full-tier/world-quads.h"
#include "app/hud/hud-pages.h"
#include "app/hud/overlay-area.h"
#include "app/hud/side-hud.h"
#include "app/runtime/runtime.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app {
namespace {

using formats::gaf::RenderedFrame;

constexpr i32 right_edge = 640, upper_edge = 32;

ui::frontend_renderer::ScaledText board_text(Runtime& runtime, std::string_view text) {
  return {.font = hud_page(runtime).resources.font, .text = text, .scale = hud_text_scale(runtime)};
}

// Copies the same stretch of each row from pixels and mask, so the two stay aligned. The part
// includes its last column and row and must lie within the whole picture.
RenderedFrame cut(const RenderedFrame& whole, const Rect32& part) {
  RenderedFrame picture;
  picture.width = static_cast<u16>(part.right - part.left + 1);
  picture.height = static_cast<u16>(part.bottom - part.top + 1);
  for (i32 row = part.top; row <= part.bottom; ++row) {
    const std::ptrdiff_t first = row * whole.width + part.left, end = first + picture.width;
    picture.pixels.insert(picture.pixels.end(), whole.pixels.begin() + first, whole.pixels.begin() + end);
    picture.mask.insert(picture.mask.end(), whole.mask.begin() + first, whole.mask.begin() + end);
  }
  return picture;
}

// Moves the base colour towards white in 30 steps. A highlight of 15 gives 225, 225, 205 and 30
// gives white; beyond 30 a channel would no longer fit its byte.
Rgb lit(u8 highlight) {
  constexpr i32 base[3] = {195, 195, 155}, brightest = 30;
  const auto channel = [highlight](i32 from) { return static_cast<u8>(from + (255 - from) * highlight / brightest); };
  return {channel(base[0]), channel(base[1]), channel(base[2])};
}

}  // namespace

// Board point (640, 32) is the upper right corner of the area. At scale 2 in an area 1920 wide
// that starts at 0, point (600, 42) lands on (1840, 20).
CanvasPoint board_canvas(Runtime& runtime, i32 x, i32 y) {
  const i32 scale = hud_text_scale(runtime);
  const auto area = overlay_area_on_picture(runtime);
  return {scale * (x - right_edge) + area.x + area.width, scale * (y - upper_edge) + area.y};
}

// Level -32 is black, -24 covers 45 percent, and from -17 to 0 nothing changes. Above that the
// cover grows to one half at level 30 and stops at 31.
void shade_board_rect(Runtime& runtime, const Rect32& rect, i32 level) {
  // Towards black, or towards white.
  const f64 cover =
      level < 0 ? 1 - std::clamp((level + 32) * 0.06875, 0.0, 1.0) : 1 - 1 / (std::min(level, 31) / 30.0 + 1);
  const i32 towards = level < 0 ? 0 : 255;
  u8 shaded[256];
  // The blend is worked out once per byte value, since all channels share it. At level 30 a value
  // of 100 becomes 178.
  for (i32 i = 0; i < 256; ++i) shaded[i] = static_cast<u8>(std::lround(i + (towards - i) * cover));

  present::world_renderer::Surface& target = paint_target(runtime);
  const CanvasPoint from = board_canvas(runtime, rect.left, rect.top),
                    to = board_canvas(runtime, std::min(rect.right + 1, right_edge), rect.bottom + 1);
  const Rect32 area = ui::frontend_renderer::clip_to(target, {from.x, from.y, to.x - 1, to.y - 1});
  // When this call reports that it has done the shading, the loop below must not shade the same
  // pixels again.
  if (paint_world_level(runtime, target, {from.x, from.y, to.x - from.x, to.y - from.y}, level)) return;
  for (i32 y = area.top; y <= area.bottom; ++y) {
    u8* row = &target.pixels[static_cast<std::size_t>(y) * target.width * 3];
    for (i32 i = area.left * 3; i < (area.right + 1) * 3; ++i) row[i] = shaded[row[i]];
  }
}

void draw_board_text(Runtime& runtime, std::string_view text, i32 x, i32 y, i32 width, u8 highlight) {
  auto line = board_text(runtime, text);
  if (highlight) line.ink = lit(highlight);
  auto& target = paint_target(runtime);
  const CanvasPoint at = board_canvas(runtime, x, y);
  ui::frontend_renderer::draw_scaled_text(
      target, line, at.x, at.y, hud_look(runtime).palette,
      {0, 0, board_canvas(runtime, std::min(x + width, right_edge), y).x - 1, static_cast<i32>(target.height) - 1});
}

void draw_board_picture(Runtime& runtime, const RenderedFrame& whole, Rect32 part, const Rect32& rect) {
  const i32 width = rect.right - rect.left + 1, shown = std::min(width, right_edge - rect.left);
  if (shown <= 0 || part.right < part.left || part.bottom < part.top) return;
  // Keeps the share of the source that is still visible, rounded up to whole columns. A picture
  // 100 units wide from 580 shows 60, so a source of 50 columns keeps (50 * 60 - 1) / 100 + 1 = 30
  // and is not squeezed.
  part.right = part.left + ((part.right - part.left + 1) * shown - 1) / width;
  const RenderedFrame picture = cut(whole, part);
  const CanvasPoint from = board_canvas(runtime, rect.left, rect.top),
                    to = board_canvas(runtime, rect.left + shown, rect.bottom + 1);
  ui::frontend_renderer::blit_stretched(paint_target(runtime), picture, from.x, from.y, to.x - from.x, to.y - from.y,
                                        hud_look(runtime).palette);
}

// Divides the scale out again, so the caller gets board units; a remainder is dropped.
i32 board_text_width(Runtime& runtime, std::string_view text) {
  return ui::frontend_renderer::scaled_text_width(board_text(runtime, text)) / hud_text_scale(runtime);
}

}  // namespace zq::app
