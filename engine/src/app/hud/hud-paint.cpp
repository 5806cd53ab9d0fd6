/*
 * Draws text, filled rectangles and bars into the two match pictures, the HUD's and the
 * battlefield's. Interface colours are first turned into game palette indices through the look's
 * table, and the private helpers then read red, green and blue from the palette. Whatever goes to
 * the HUD picture is also recorded in runtime, while battlefield text is only drawn.
 */
#include "app/hud/hud-paint.h"

#include <vector>

#include "app/hud/hud-pages.h"
#include "app/hud/hud-presentation.h"
#include "app/hud/side-hud.h"
#include "app/output/match-pictures.h"
#include "app/runtime/runtime.h"
#include "ui/frontend-renderer/game-text-drawing.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app {
namespace {

using present::world_renderer::Surface;
using ui::frontend_renderer::GameTextLine;

constexpr i32 text_margin = 2;  // rows for what rises above the line

// The pointer leads into the look or the page, so it must not outlive either. It is null when the
// look has no font and no page file is named.
const formats::fnt::Font* label_font(Runtime& runtime) {
  const HudLook& look = hud_look(runtime);
  if (look.font) return &*look.font;
  const HudPage& page = hud_page(runtime);
  return page.file.empty() ? nullptr : &page.resources.font;
}

// The fonts have one colour for their ink, which gives way to the wanted one.
void draw_ink(Surface& surface, const formats::fnt::Font& font, std::string_view text, i32 x, i32 y, const u8* colour) {
  // Buffer row `above` lands on y, because the same amount is subtracted when pixels are put. A
  // lift of 3 gives 5 rows above the line, and a lift of -3 gives 2 above and 3 more below.
  const i32 above = std::max(formats::fnt::row_lift(font), 0) + text_margin;
  const i32 width = static_cast<i32>(formats::fnt::measure_text(font, text)) + 4;
  const i32 height = above + formats::fnt::line_height(font) + std::max(-formats::fnt::row_lift(font), 0) + 4;
  thread_local std::vector<u8> indices, coverage;
  indices.assign(static_cast<std::size_t>(width) * static_cast<std::size_t>(height), 0);
  // The buffers are reused between calls, so coverage must be cleared or pixels of the last text
  // would show.
  coverage.assign(indices.size(), 0);
  formats::fnt::raster_text({width, height, width, indices, coverage}, font, text, 0, above);
  for (i32 row = 0; row < height; ++row) {
    for (i32 column = 0; column < width; ++column) {
      if (!coverage[static_cast<std::size_t>(row * width + column)]) continue;
      ui::frontend_renderer::put_pixel(surface, x + column, y + row - above, colour);
    }
  }
}

void fill(Runtime& runtime, const ui::hud::HudRect& rect, u8 game_colour) {
  if (rect.w < 1 || rect.h < 1) return;
  // Each palette colour takes four bytes, so colour 10 starts at byte 40.
  const u8* colour = &hud_look(runtime).palette[game_colour * std::size_t{4}];
  record_match_hud_fill(runtime, rect, {colour[0], colour[1], colour[2]});
  // The picture's fill includes its last corner: x 10 with width 5 covers columns 10 to 14.
  ui::frontend_renderer::fill(match_pictures(runtime).hud, {rect.x, rect.y, rect.x + rect.w - 1, rect.y + rect.h - 1},
                              colour);
}

void draw_label(Runtime& runtime, Surface& surface, i32 x, i32 y, std::string_view text, u8 game_colour,
                TextEdge edge) {
  const formats::fnt::Font* font = label_font(runtime);
  if (!font || text.empty()) return;
  const HudLook& look = hud_look(runtime);
  const GameTextLine line{*font, text, true};
  // The x that is given is the anchor. A text 40 wide at 100 starts at 60 for right and 80 for
  // centre, and the shifted x is what gets recorded.
  if (edge != TextEdge::left) {
    const i32 width = ui::frontend_renderer::measure_fnt_game_text(line);
    x -= edge == TextEdge::right ? width : width / 2;
  }
  const u8* rgb = &look.palette[game_colour * std::size_t{4}];
  if (&surface == &match_pictures(runtime).hud) {
    record_match_hud_text(runtime, text, *font, x, y, {rgb[0], rgb[1], rgb[2]});
  }
  if (!ui::frontend_renderer::needs_text_runs(text, true)) return draw_ink(surface, *font, text, x, y, rgb);
  ui::frontend_renderer::draw_fnt_game_text(
      surface, line, x, y, {rgb[0], rgb[1], rgb[2]}, look.palette,
      {0, 0, static_cast<i32>(surface.width) - 1, static_cast<i32>(surface.height) - 1});
}

}  // namespace

void draw_hud_label(Runtime& runtime, i32 x, i32 y, std::string_view text, u8 colour, TextEdge edge) {
  draw_label(runtime, match_pictures(runtime).hud, x, y, text, hud_look(runtime).interface[colour], edge);
}

void draw_battlefield_label(Runtime& runtime, i32 x, i32 y, std::string_view text, u8 colour) {
  draw_battlefield_text(runtime, x, y, text, hud_look(runtime).interface[colour]);
}

void draw_battlefield_text(Runtime& runtime, i32 x, i32 y, std::string_view text, u8 game_colour) {
  draw_label(runtime, match_pictures(runtime).battlefield, x, y, text, game_colour, TextEdge::left);
}

void fill_hud_rect(Runtime& runtime, const ui::hud::HudRect& rect, u8 colour) {
  fill(runtime, rect, hud_look(runtime).interface[colour]);
}

void draw_hud_bar(Runtime& runtime, const ui::hud::HudRect& rect, const HudBar& bar) {
  if (rect.w < 1 || rect.h < 1) return;
  const auto columns =
      ui::hud::trough_columns(bar.amount, bar.maximum, bar.marker, bar.amount, rect.x, rect.x + rect.w - 1);
  if (columns.filled) {
    // Both column ends are included, hence the added 1. The marker is painted afterwards so that
    // the fill can't cover it.
    fill(runtime, {rect.x, rect.y, std::max(columns.fill_end - rect.x + 1, 1), rect.h}, bar.game_colour);
  }
  if (columns.marked) fill_hud_rect(runtime, {columns.marker, rect.y, 3, rect.h}, hud_colour::cost);
}

}  // namespace zq::app
