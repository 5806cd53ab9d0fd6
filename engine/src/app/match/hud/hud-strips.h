// HUD strips: which parts of the interface's picture go where on the canvas of a match.
#pragma once

#include <array>

#include "app/match/view/match-pictures.h"
#include "ui/display-layout/layout-mapping.h"
#include "ui/display-layout/match-layout.h"

namespace zq::app {

struct HudStrip {
  ui::display_layout::Rect source;  // of the interface's picture
  ui::display_layout::Rect canvas;

  bool drawn() const { return source.width > 0 && source.height > 0 && canvas.width > 0 && canvas.height > 0; }
};

enum HudStripPlace : u8 { side_column_strip, top_bar_strip, bottom_bar_strip, side_page_strip };
using HudStrips = std::array<HudStrip, 4>;

HudStrips hud_strips(const ui::display_layout::MatchLayout& layout, i32 picture_width, i32 picture_height,
                     const SidePageScale& page);
HudStrips match_hud_strips(Runtime&);
// What a point of the canvas shows of the interface's picture; (-1, -1) beside a page that is pressed together.
ui::display_layout::Point hud_source_point(Runtime&, i32 x, i32 y);

}  // namespace zq::app
