#include "app/battle-panels/board-paint.h"

#include <algorithm>
#include <cmath>

#include "app/hud/hud-pages.h"
#include "app/hud/side-hud.h"
#include "app/runtime/runtime.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app {
namespace {

constexpr i32 right_edge = 640, upper_edge = 32;

ui::frontend_renderer::ScaledText board_text(Runtime& runtime, std::string_view text) {
  return {.font = hud_page(runtime).resources.font, .text = text, .scale = hud_text_scale(runtime)};
}

Rgb lit(u8 highlight) {
  constexpr i32 base[3] = {195, 195, 155}, brightest = 30;
  const auto channel = [highlight](i32 from) { return static_cast<u8>(from + (255 - from) * highlight / brightest); };
  return {channel(base[0]), channel(base[1]), channel(base[2])};
}

}  // namespace

CanvasPoint board_canvas(Runtime& runtime, i32 x, i32 y) {
  const i32 scale = hud_text_scale(runtime);
  return {scale * (x - right_edge) + static_cast<i32>(paint_target(runtime).width), scale * (y - upper_edge)};
}

void shade_board_rect(Runtime& runtime, const Rect32& rect, i32 level) {
  // Towards black, or towards white.
  const f64 cover =
      level < 0 ? 1 - std::clamp((level + 32) * 0.06875, 0.0, 1.0) : 1 - 1 / (std::min(level, 31) / 30.0 + 1);
  const i32 towards = level < 0 ? 0 : 255;
  u8 shaded[256];
  for (i32 i = 0; i < 256; ++i) shaded[i] = static_cast<u8>(std::lround(i + (towards - i) * cover));

  present::world_renderer::Surface& target = paint_target(runtime);
  const CanvasPoint from = board_canvas(runtime, rect.left, rect.top),
                    to = board_canvas(runtime, rect.right + 1, rect.bottom + 1);
  const Rect32 area = ui::frontend_renderer::clip_to(target, {from.x, from.y, to.x - 1, to.y - 1});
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
      {0, 0, std::min(at.x + width * line.scale, static_cast<i32>(target.width)) - 1,
       static_cast<i32>(target.height) - 1});
}

i32 board_text_width(Runtime& runtime, std::string_view text) {
  return ui::frontend_renderer::scaled_text_width(board_text(runtime, text)) / hud_text_scale(runtime);
}

}  // namespace zq::app
