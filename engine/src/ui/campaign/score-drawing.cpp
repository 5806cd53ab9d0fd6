/*
 * Draws the score table at the end of a match: a row for each player with the name over its logo,
 * then a line of bars. Rows and columns are stepped with the same constants that score_place uses,
 * so a place asked for there matches what is drawn. Colours are palette indexes until a pixel is
 * written.
 */
#include "ui/campaign/score-drawing.h"

#include <algorithm>

#include "present/surface.h"
#include "ui/campaign/lettering.h"
#include "ui/frontend-renderer/gadget-shapes.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"

namespace zq::ui::campaign {
namespace {

using frontend_renderer::blit_stretched;
using frontend_renderer::draw_clipped_text;
using frontend_renderer::fill;
using frontend_renderer::measure_fnt_game_text;
using frontend_renderer::Surface;

constexpr i32 first_row = 93, row_step = 20, name_x = 16, name_width = 90;
// bar_room is the width of the filling: a full bar ends at 2 + 63 = 65, as the trough does at 67 -
// 2.
constexpr i32 first_bar = 112, bar_step = 74, bar_width = 68, bar_height = 19, bar_room = 63;
constexpr u8 upper_edge = 0, lower_edge = 17, face = 20, trough = 8, filling = 4;  // of the interface's colours

void draw_name(Surface& frame, const ScoreRow& row, i32 y, const ScoreArt& art) {
  const Rect32 place{name_x, y, name_x + name_width - 1, y + row_step - 1};
  // A logo number beyond the frames leaves the name without a picture.
  if (art.logos && row.logo < art.logos->frames.size()) {
    const auto logo = formats::gaf::render_normal(art.logos->frames[row.logo]);
    if (logo) blit_stretched(frame, *logo.value, name_x, y, name_width, row_step, art.palette);
  }
  const i32 width = measure_fnt_game_text({art.font, row.name});
  // Centres the name: 40 pixels wide, it starts at 16 + 45 - 20 = 41. One too wide starts at the
  // left edge and is cut off on the right only.
  const i32 x = std::max(name_x + name_width / 2 - width / 2, name_x);
  draw_clipped_text(frame, art.font, row.name, x, y + (row_step - formats::fnt::line_height(art.font)) / 2, place,
                    art.palette, art.name_colours);
}

void draw_bar(Surface& frame, const ScoreBar& bar, i32 x, i32 y, const ScoreArt& art) {
  if (!bar.active) return;
  const auto& colours = art.interface_colours;
  // The palette has four bytes for each colour.
  const auto rgb = [&](u8 index) { return &art.palette[index * std::size_t{4}]; };
  // The raised box is drawn in palette indexes on a small surface of its own, then carried over
  // pixel by pixel through the palette.
  const present::SurfaceBuffer box = present::create_surface(bar_width, bar_height);
  frontend_renderer::fill_box_raised(&box.surface, {0, 0, bar_width - 1, bar_height - 1}, colours[upper_edge],
                                     colours[lower_edge], colours[face]);
  for (i32 row = 0; row < bar_height; ++row) {
    for (i32 column = 0; column < bar_width; ++column) {
      frontend_renderer::put_pixel(frame, x + column, y + row,
                                   rgb(box.surface.pixels[row * box.surface.pitch + column]));
    }
  }
  const i32 right = x + bar_width - 1, bottom = y + bar_height - 1;
  // A maximum of 0 would divide by zero and counts as empty. 50 of 200 gives 15.75, cut to 15
  // pixels.
  const i32 filled = bar.max > 0 ? trunc_i32(static_cast<f64>(bar.shown) / bar.max * bar_room) : 0;
  fill(frame, {x + 2, y + 2, right - 2, bottom - 2}, rgb(colours[trough]));
  fill(frame, {x + 2, y + 2, x + 2 + filled, bottom - 2}, rgb(colours[filling]));
  const std::string text = std::to_string(bar.shown);
  const i32 width = measure_fnt_game_text({art.font, text});
  draw_clipped_text(frame, art.font, text, x + 33 - width / 2, y + 9 - formats::fnt::line_height(art.font) / 2,
                    {0, 0, static_cast<i32>(frame.width) - 1, static_cast<i32>(frame.height) - 1}, art.palette, {});
}

}  // namespace

// A negative column asks for the name's place, others for a bar's, counted from 0. The edges are
// inclusive, hence the - 1.
Rect32 score_place(std::size_t row, i32 column) {
  const i32 y = first_row + static_cast<i32>(row) * row_step;
  if (column < 0) return {name_x, y, name_x + name_width - 1, y + row_step - 1};
  const i32 x = first_bar + column * bar_step;
  return {x, y, x + bar_width - 1, y + bar_height - 1};
}

void draw_score_rows(Surface& frame, const ScoreLayout& layout, const ScoreArt& art) {
  i32 y = first_row;
  for (const ScoreRow& row : layout) {
    draw_name(frame, row, y, art);
    i32 x = first_bar;
    for (const ScoreBar& bar : row.bars) {
      draw_bar(frame, bar, x, y, art);
      // An inactive bar draws nothing but still takes up its column, which keeps the others
      // aligned.
      x += bar_step;
    }
    y += row_step;
  }
}

}  // namespace zq::ui::campaign
