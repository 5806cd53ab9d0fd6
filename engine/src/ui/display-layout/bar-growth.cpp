/*
 * Enlarges the scale of a match's bars within the room beside the column, and tells where they end
 * and what scale panels over the battlefield keep.
 */
#include "ui/display-layout/bar-growth.h"

#include <algorithm>
#include <cmath>

namespace zq::ui::display_layout {
namespace {

constexpr i32 picture_width = 640, side_width = 128, bar_rows = 32;

i32 scaled(f64 scale, i32 source) { return static_cast<i32>(std::lround(scale * source)); }
bool grown(const MatchLayout& layout) {
  return !layout.placed && scaled(layout.scale, picture_width) > layout.frame_width;
}

}  // namespace

void grow_bars(MatchLayout& layout, i32 text_percent, i32 kept_free) {
  const f64 room = layout.canvas_width - layout.side_width - kept_free;
  // With scale 2, 150 percent and 1792 free pixels, the wish is 3 and the limit 1792 / 512 = 3.5,
  // so the bars become 3 * 32 = 96 high.
  const f64 scale = std::min(layout.scale * text_percent / 100, room / (picture_width - side_width));
  if (layout.placed || scale <= layout.scale) return;
  layout.scale = scale;  // the column keeps its own
  layout.top_bar_height = layout.bottom_bar_height = scaled(scale, bar_rows);
}

i32 bars_end(const MatchLayout& layout) {
  return grown(layout) ? layout.side_width + scaled(layout.scale, picture_width - side_width) : layout.frame_width;
}

// Grown bars no longer tell the panels' scale, so it comes from the frame: 1280 / 640 = 2.
f64 panel_scale(const MatchLayout& layout) {
  if (layout.placed) return layout.density;
  return grown(layout) ? f64{1.0 * layout.frame_width} / picture_width : layout.scale;
}

}  // namespace zq::ui::display_layout
