/*
 * Paints texts, fills and bars of the match HUD on one of two pictures: that of column and bars,
 * or the battlefield's. paint_on sets a flag in the match pictures, and the functions for HUD
 * points read it to choose the surface, map the points and scale the letters. Callers thus give
 * the same source points for either target. On the source picture, labels and fills are also
 * handed to the high-resolution presentation, which may take over a label altogether.
 */
#include "app/match/hud/hud-paint.h"

#include <algorithm>
#include <cmath>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/view/match-pictures.h"
#include "ui/display-layout/layout-mapping.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app {
namespace {

using present::world_renderer::Surface;
using ui::frontend_renderer::ScaledText;
using ui::hud::HudRect;

bool on_canvas(Runtime& runtime) { return match_pictures(runtime).paint_on_battlefield; }

// Rect32 includes its last column and row, hence the minus one.
Rect32 whole(const Surface& surface) {
  return {0, 0, static_cast<i32>(surface.width) - 1, static_cast<i32>(surface.height) - 1};
}

void draw_line(Runtime& runtime, Surface& surface, const ScaledText& line, i32 x, i32 y) {
  ui::frontend_renderer::draw_scaled_text(surface, line, x, y, hud_look(runtime).palette, whole(surface));
}

}  // namespace

void paint_on(Runtime& runtime, PaintLayer layer) {
  match_pictures(runtime).paint_on_battlefield = layer == PaintLayer::canvas;
}

Surface& paint_target(Runtime& runtime) {
  MatchPictures& pictures = match_pictures(runtime);
  return pictures.paint_on_battlefield ? pictures.battlefield : pictures.hud;
}

// The battlefield's picture starts right of the column and below the top bar. With a column 256
// wide and a bar 64 high, window point (300, 100) is (44, 36) on it.
CanvasPoint canvas_paint(const ui::display_layout::MatchLayout& layout, i32 x, i32 y) {
  return {x - layout.side_width, y - layout.top_bar_height};
}

CanvasPoint hud_canvas(Runtime& runtime, i32 x, i32 y) {
  if (!on_canvas(runtime)) return {x, y};
  const auto at = ui::display_layout::source_to_canvas(runtime.layout, x, y);
  return canvas_paint(runtime.layout, at.x, at.y);
}

// The size is raised to one pixel after the mapping, so a thin rectangle doesn't vanish when the
// layout scales it down.
HudRect hud_canvas_rect(Runtime& runtime, const HudRect& rect) {
  if (!on_canvas(runtime)) return {rect.x, rect.y, std::max(rect.w, 1), std::max(rect.h, 1)};
  const auto area = ui::display_layout::source_rect_to_canvas(runtime.layout, rect.x, rect.y, std::max(rect.w, 0),
                                                              std::max(rect.h, 0));
  const CanvasPoint at = canvas_paint(runtime.layout, area.x, area.y);
  return {at.x, at.y, std::max(area.width, 1), std::max(area.height, 1)};
}

i32 hud_text_scale(Runtime& runtime) { return on_canvas(runtime) ? battlefield_text_scale(runtime.layout) : 1; }
// Letters grow by whole steps only: a scale of 1.5 gives 2, and 0.4 still gives 1.
i32 battlefield_text_scale(const ui::display_layout::MatchLayout& layout) {
  return std::max(1, static_cast<i32>(std::lround(layout.placed ? layout.density : layout.scale)));
}

// Indices below 16 go through the look's interface table unless marked as the game's; others
// address the palette directly, four bytes to an entry. Plain 10 reads the entry named by
// interface[10], while game_colour(10) reads bytes 40 to 42.
Rgb hud_rgb(Runtime& runtime, HudColour colour) {
  const HudLook& look = hud_look(runtime);
  constexpr u8 interface_colours = 16;
  const bool of_game = colour.of_game || colour.index >= interface_colours;
  const u8* rgb = &look.palette[(of_game ? colour.index : look.interface[colour.index]) * std::size_t{4}];
  return {rgb[0], rgb[1], rgb[2]};
}

// The look's own font comes first, then the font of the loaded page. The pointer leads into one of
// these, so it must not be kept once they are replaced.
const formats::fnt::Font* match_label_font(Runtime& runtime) {
  const HudLook& look = hud_look(runtime);
  if (look.font) return &*look.font;
  const HudPage& page = hud_page(runtime);
  return page.side.empty() ? nullptr : &page.resources.font;
}

void draw_hud_label(Runtime& runtime, i32 x, i32 y, std::string_view text, HudColour colour, TextEdge edge,
                    const HudRect& clip) {
  const formats::fnt::Font* font = match_label_font(runtime);
  if (!font || text.empty()) return;
  const ScaledText line{.font = *font, .text = text, .scale = hud_text_scale(runtime), .ink = hud_rgb(runtime, colour)};
  CanvasPoint at = hud_canvas(runtime, x, y);
  // Without a side font the edge is ignored and x is the left end of the text.
  if (edge != TextEdge::left && hud_look(runtime).side_font) {
    const i32 width = ui::frontend_renderer::scaled_text_width(line);
    // The width is in pixels of the target, so it is taken off after the point has been mapped.
    at.x -= edge == TextEdge::right ? width : width / 2;
  }
  // When the presentation writes the text itself, painting it here as well would show it twice.
  if (!on_canvas(runtime) &&
      record_match_hud_text(runtime.hud_presentation.get(), text, *font, at.x, at.y, *line.ink, clip))
    return;
  Surface& surface = paint_target(runtime);
  if (clip.w <= 0 || clip.h <= 0) return draw_line(runtime, surface, line, at.x, at.y);
  // The clip is given in source points like the label, and has to be mapped before it can bound
  // the drawing on the target. Its far edges then become inclusive.
  const HudRect shown = hud_canvas_rect(runtime, clip);
  ui::frontend_renderer::draw_scaled_text(surface, line, at.x, at.y, hud_look(runtime).palette,
                                          {shown.x, shown.y, shown.x + shown.w - 1, shown.y + shown.h - 1});
}

// Takes pixels of the battlefield's picture and its own scale; neither the current layer nor the
// layout's mapping plays a part.
void draw_battlefield_label(Runtime& runtime, i32 x, i32 y, std::string_view text, HudColour colour, i32 scale) {
  const formats::fnt::Font* font = match_label_font(runtime);
  if (font)
    draw_line(runtime, match_pictures(runtime).battlefield,
              {.font = *font, .text = text, .scale = scale, .ink = hud_rgb(runtime, colour)}, x, y);
}

void draw_target_text(Runtime& runtime, const ScaledText& line, i32 x, i32 y) {
  draw_line(runtime, paint_target(runtime), line, x, y);
}

void fill_target_rect(Runtime& runtime, const Rect32& rect, HudColour colour) {
  const Rgb rgb = hud_rgb(runtime, colour);
  const u8 bytes[3] = {rgb.red, rgb.green, rgb.blue};
  ui::frontend_renderer::fill(paint_target(runtime), rect, bytes);
}

// A rectangle at x 0 with width 128 fills columns 0 to 127. An empty one is dropped here, as the
// mapping would otherwise widen it to one pixel.
void fill_hud_rect(Runtime& runtime, const HudRect& rect, HudColour colour) {
  if (rect.w < 1 || rect.h < 1) return;
  const HudRect at = hud_canvas_rect(runtime, rect);
  fill_target_rect(runtime, {at.x, at.y, at.x + at.w - 1, at.y + at.h - 1}, colour);
  if (!on_canvas(runtime)) record_match_hud_fill(runtime.hud_presentation.get(), at, hud_rgb(runtime, colour));
}

void draw_sidedata_bar(Runtime& runtime, const HudRect& rect, const HudBar& bar) {
  if (rect.w < 1 || rect.h < 1) return;
  constexpr Rgb trough{38, 51, 61};  // the game's own bar has it in its art
  // Noted before the fill and the marker, so that these come after it in the notes. On the game's
  // own picture nothing is painted for it.
  if (!on_canvas(runtime)) record_match_hud_fill(runtime.hud_presentation.get(), rect, trough);
  const auto columns =
      ui::hud::trough_columns(bar.amount, bar.maximum, bar.marker, bar.marker_limit, rect.x, rect.x + rect.w - 1);
  if (columns.filled) {
    // fill_end is the last filled column: from rect.x 10 to fill_end 19 the width is 10. A filled
    // bar shows at least one column.
    fill_hud_rect(runtime, {rect.x, rect.y, std::max(columns.fill_end - rect.x + 1, 1), rect.h},
                  game_colour(bar.game_colour));
  }
  // Painted last, so the marker stays visible on top of the fill.
  if (columns.marked) fill_hud_rect(runtime, {columns.marker, rect.y, 3, rect.h}, hud_colour::cost);
}

}  // namespace zq::app
