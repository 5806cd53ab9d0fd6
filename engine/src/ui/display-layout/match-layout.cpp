/*
 * Takes one scale for the whole layout, the smaller of `max_scale` and what fits 640 by 480 into
 * the canvas, and derives column, bars and frame from it. A canvas of 1280 by 720 fits at 1.5, so
 * the column gets 192 and each bar 48.
 */
#include "ui/display-layout/match-layout.h"

#include <algorithm>
#include <cmath>

namespace zq::ui::display_layout {

MatchLayout make_match_layout(i32 width, i32 height, f64 max_scale) {
  MatchLayout layout;
  layout.canvas_width = std::max(width, 160);
  layout.canvas_height = std::max(height, 96);
  const f64 fit = std::min(layout.canvas_width / 640.0, layout.canvas_height / 480.0);
  const f64 scale = max_scale < fit ? max_scale : fit;  // fits too when `max_scale` is no number
  const auto scaled = [scale](i32 source) { return static_cast<i32>(std::lround(source * scale)); };

  layout.side_width = std::max(scaled(128), 1);
  if (layout.side_width >= layout.canvas_width) layout.side_width = layout.canvas_width / 4;
  layout.top_bar_height = layout.bottom_bar_height = std::max(scaled(32), 1);
  if (layout.top_bar_height + layout.bottom_bar_height >= layout.canvas_height) {
    layout.top_bar_height = layout.bottom_bar_height = layout.canvas_height / 16;
  }
  // However small `max_scale` is, 32 pixels stay beside the column and between the bars.
  layout.frame_width = std::max(layout.side_width + 32, scaled(640));
  layout.frame_height = std::max(layout.top_bar_height + layout.bottom_bar_height + 32, scaled(480));
  layout.scale = layout.side_scale = scale;
  return layout;
}

}  // namespace zq::ui::display_layout
