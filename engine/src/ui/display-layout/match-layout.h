// The layout of a match: where the side column, the bars and the battlefield lie on the window's canvas.
#pragma once

#include <array>

#include "base/numbers.h"

namespace zq::ui::display_layout {

struct Rect {
  i32 x = 0, y = 0, width = 0, height = 0;
  bool operator==(const Rect&) const = default;
};

struct Insets {
  i32 left = 0, top = 0, right = 0, bottom = 0;
  bool operator==(const Insets&) const = default;
};

enum class RegionKind : u8 { none, radar, top_bar, gadget, sheet };

struct PlacedRegion {
  Rect source;  // in pixels of the 640 by 480 picture
  Rect canvas;
  i16 gadget = -1;  // of the side page, -1 for none
  RegionKind kind = RegionKind::none;
};

// In canvas pixels where nothing else is said. As it starts, it is the 640 by 480 picture itself.
struct MatchLayout {
  i32 canvas_width = 640;
  i32 canvas_height = 480;
  i32 side_width = 128;
  i32 top_bar_height = 32;
  i32 bottom_bar_height = 32;
  i32 frame_width = 640;  // the whole source picture at `scale`
  i32 frame_height = 480;
  f64 scale = 1.0;         // canvas pixels to a source pixel, for the bars and the battlefield
  f64 side_scale = 1.0;    // the same inside the side column, smaller where its tallest page needs it
  bool placed = false;     // by regions, for touch, instead of column and bars
  Insets insets;           // the window's safe area
  f64 density = 1.0;       // canvas pixels to a point of the window
  f64 region_scale = 0.0;  // the largest scale of any region
  u8 region_count = 0;
  std::array<PlacedRegion, 48> regions{};  // later ones cover earlier ones
};

// The layout of a canvas whose interface is drawn at most at `max_scale`.
MatchLayout make_match_layout(i32 width, i32 height, f64 max_scale);

}  // namespace zq::ui::display_layout
