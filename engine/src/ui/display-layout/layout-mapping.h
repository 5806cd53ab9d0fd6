// From the 640 by 480 picture, for which the match's interface was drawn, to the window's canvas.
#pragma once

#include "ui/display-layout/match-layout.h"

namespace zq::ui::display_layout {

struct Point {
  i32 x = 0, y = 0;
  bool operator==(const Point&) const = default;
};

Point source_to_canvas(const MatchLayout& layout, i32 x, i32 y);
// Rectangles that touch in the source touch on the canvas.
Rect source_rect_to_canvas(const MatchLayout& layout, i32 x, i32 y, i32 width, i32 height);

const PlacedRegion* region_at(const MatchLayout& layout, Point point);  // of the canvas; null for none
// The way back. Far outside the picture for what no region shows.
Point canvas_to_source(const MatchLayout& layout, i32 x, i32 y);

// The least whole number of source pixels that covers the canvas beside the side column, in canvas pixels.
i32 bar_width(const MatchLayout& layout);

}  // namespace zq::ui::display_layout
