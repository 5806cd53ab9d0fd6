/*
 * Turns the room that a phone's controls leave free into insets from the view's borders.
 */
#include "ui/touch/covered-edges.h"

namespace zq::ui::touch_hud {

display_layout::Insets covered_edges(const Viewport& view, i32 reach) {
  if (!view.phone) return {};
  const auto between = [](i32 x0, i32 y0, i32 x1, i32 y1) { return Rect{x0, y0, x1 - x0, y1 - y0}; };
  const PhoneGeometry g = phone_geometry(view, true);
  const Rect clear =
      view.handed(between(g.column_right + reach, g.below_banner + reach, g.rail_x - reach, g.bottom_row - reach));
  // With a view 800 wide and a clear area that ends at 700, the right inset is 100.
  return {clear.x, clear.y, view.width - right(clear), view.height - bottom(clear)};
}

}  // namespace zq::ui::touch_hud
