/*
 * Fits a panel page into the side column: shifts its gadgets by the position of its header,
 * measures how far down they reach, and shrinks the column if that is too tall for the canvas.
 */
#include "ui/hud/orders/side-pages.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "ui/gadgets/gadget-kinds.h"

namespace zq::ui::hud {

using gui_layout::Gadget;

const Gadget* page_origin(const gui_layout::Layout& layout) {
  const auto named = std::ranges::find(layout, std::string{"HEADER"}, [](const Gadget& g) { return g.common.name; });
  if (named != layout.end()) return &*named;
  const auto panel =
      std::ranges::find(layout, u8{gui_layout::kinds::panel_header}, [](const Gadget& g) { return g.common.id; });
  return panel != layout.end() ? &*panel : nullptr;
}

void place_in_side_panel(gui_layout::Layout& layout) {
  const Gadget* origin = page_origin(layout);
  if (!origin) return;
  const i16 x = origin->common.xpos, y = origin->common.ypos;
  for (Gadget& gadget : layout) {
    // The origin stays put, since its position is the offset. A second call would shift the others
    // again.
    if (&gadget == origin || gadget.common.width <= 0 || gadget.common.height <= 0) continue;
    gadget.common.xpos = static_cast<i16>(gadget.common.xpos + x);
    gadget.common.ypos = static_cast<i16>(gadget.common.ypos + y);
  }
}

i32 page_bottom_row(const gui_layout::Layout& layout, bool hidden_too) {
  i32 bottom = 0;
  // The first gadget is left out of the measure.
  for (std::size_t i = 1; i < layout.size(); ++i) {
    const auto& common = layout[i].common;
    if ((common.active || hidden_too) && common.width > 0 && common.height > 0)
      bottom = std::max(bottom, common.ypos + common.height);
  }
  return bottom;
}

void narrow_side_column(display_layout::MatchLayout& layout, i32 rows) {
  constexpr i32 column_width = 128;
  if (rows <= 0 || layout.side_width <= 0 || !(layout.scale > 0)) return;
  if (std::lround(std::min(layout.scale, layout.side_scale) * rows) <= layout.canvas_height) return;
  // With 600 rows, a canvas height of 480 and both scales at 1, the side scale becomes 0.8 and the
  // width 102.
  layout.side_scale = static_cast<f64>(layout.canvas_height) / rows;
  layout.side_width = std::max<i32>(1, static_cast<i32>(std::lround(column_width * layout.side_scale)));
}

}  // namespace zq::ui::hud
