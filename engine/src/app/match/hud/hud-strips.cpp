/*
 * Splits the interface's picture into a side column, two bars and sometimes a page, and says where
 * each lands on the canvas. hud_strips works out the source and canvas rectangles from the layout
 * and the picture's size. match_hud_strips feeds it the current match, and hud_source_point runs
 * the page's mapping backwards for the pointer. Drawing and pointing therefore have to use the
 * same strips, or clicks would miss what is shown.
 */
#include "app/match/hud/hud-strips.h"

#include <algorithm>
#include <cmath>

#include "app/core/runtime/runtime.h"

namespace zq::app {
namespace {

constexpr i32 column_width = 128, bar_height = 32, picture_rows = 480;

i32 scaled(f64 scale, i32 length) { return static_cast<i32>(std::lround(scale * length)); }

}  // namespace

HudStrips hud_strips(const ui::display_layout::MatchLayout& layout, i32 picture_width, i32 picture_height,
                     const SidePageScale& page) {
  const i32 bar_room = layout.canvas_width - layout.side_width;
  // Rounded up so the bars reach the canvas edge: 1000 pixels of room at scale 1.5 need 667 source
  // columns, which cover 1001. The small subtraction keeps a rounding error from adding a column
  // to an exact fit.
  i32 bar_width = layout.scale > 0 && bar_room > 0 ? static_cast<i32>(std::ceil(bar_room / layout.scale - 1e-9)) : 0;
  bar_width = std::min(bar_width, std::max(picture_width - column_width, 0));
  const i32 bar_canvas_width = scaled(layout.scale, bar_width);

  // The column may have a smaller scale than the bars, but a larger one is ignored.
  const bool narrowed = layout.side_scale > 0 && layout.side_scale < layout.scale;
  const f64 side_scale = narrowed ? layout.side_scale : layout.scale;
  i32 column_rows = picture_rows;
  i32 column_height = narrowed ? scaled(side_scale, picture_rows) : layout.frame_height;
  // A picture with more than 480 rows shows them all in the column, cut off at the canvas height.
  if (picture_height > picture_rows) {
    column_rows = picture_height;
    column_height = std::min(scaled(side_scale, picture_height), layout.canvas_height);
  }

  HudStrips strips{};
  // A page that has more rows than room is pressed together; the column above it keeps its shape.
  if (page.shown_rows > 0 && page.shown_rows < page.content_rows && page.y + page.content_rows <= picture_height) {
    column_rows = page.y;
    column_height = scaled(side_scale, page.y);
    // The width shrinks in the same proportion as the height: 300 shown rows of 400, on a page 128
    // wide, give 96.
    const i32 width = column_width - page.x, shown_width = page.shown_rows * width / page.content_rows;
    const i32 left = scaled(side_scale, page.x);
    // The canvas size is the difference of two scaled edges, so the page starts exactly where the
    // column above it ends. Without pressing, this strip stays all zero and isn't drawn.
    strips[side_page_strip] = {
        {page.x, page.y, width, page.content_rows},
        {left, column_height, scaled(side_scale, page.x + shown_width) - left,
         std::min(scaled(side_scale, page.shown_rows + page.y), layout.canvas_height) - column_height}};
  }
  strips[side_column_strip] = {{0, 0, column_width, column_rows}, {0, 0, layout.side_width, column_height}};
  strips[top_bar_strip] = {{column_width, 0, bar_width, bar_height},
                           {layout.side_width, 0, bar_canvas_width, layout.top_bar_height}};
  // Taken from rows 448 to 479, even when the picture is taller.
  strips[bottom_bar_strip] = {
      {column_width, picture_rows - bar_height, bar_width, bar_height},
      {layout.side_width, layout.canvas_height - layout.bottom_bar_height, bar_canvas_width, layout.bottom_bar_height}};
  return strips;
}

HudStrips match_hud_strips(Runtime& runtime) {
  const MatchPictures& pictures = match_pictures(runtime);
  return hud_strips(runtime.layout, static_cast<i32>(pictures.hud.width), static_cast<i32>(pictures.hud.height),
                    pictures.side_page);
}

ui::display_layout::Point hud_source_point(Runtime& runtime, i32 x, i32 y) {
  const auto& layout = runtime.layout;
  const HudStrip page = match_hud_strips(runtime)[side_page_strip];
  const auto& [source, canvas] = page;
  // Outside the pressed page, or without one, the layout's ordinary mapping holds.
  if (layout.placed || !page.drawn() || x >= layout.side_width || y < canvas.y || y >= canvas.y + canvas.height) {
    return canvas_to_source(layout, x, y);
  }
  if (x < canvas.x || x >= canvas.x + canvas.width) return {-1, -1};
  // With 128 source columns on 96 canvas columns, a point 50 into the page gives 50 * 128 / 96, so
  // source column 66.
  return {source.x + (x - canvas.x) * source.width / canvas.width,
          source.y + (y - canvas.y) * source.height / canvas.height};
}

}  // namespace zq::app
