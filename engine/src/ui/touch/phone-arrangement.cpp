// On a phone the controls take the place of the game's column and bars.
#include <algorithm>

#include "ui/touch/phone-sheets.h"

namespace zq::ui::touch_hud {
namespace {

// The minimap leaves the buttons below it their room.
void add_left_column(FrameBuilder& b, const PhoneGeometry& g) {
  // The sum of everything placed under the minimap: 8 + 44 for BUILD, 8 + 50 and 4 + 50 for the
  // next two pairs, 8 + 44 for the zoom buttons. Change it together with those rows, or the last
  // one misses the floor.
  constexpr f32 below_minimap = 216;
  const i32 minimap = std::min(b.pt(104), bottom(b.frame.inner) - g.menu.y - b.pt(below_minimap));
  i32 y = g.menu.y;
  // The drawer covers this column, so the minimap gets no place while it is open. `y` still moves
  // on, and the buttons below stay where they were.
  if (b.hud.sheet != Sheet::drawer) b.frame.minimap = {g.column_x, y, minimap, minimap};
  y += minimap + b.pt(8);
  b.add(Control::build, {g.column_x, y, b.pt(104), b.pt(44)});
  y += b.pt(44);
  const auto add_pair = [&](Control first, Control second, f32 gap, f32 height) {
    y += b.pt(gap);
    b.add(first, {g.column_x, y, b.pt(50), b.pt(height)});
    b.add(second, {g.column_x + b.pt(50) + b.pt(4), y, b.pt(50), b.pt(height)});
    y += b.pt(height);
  };
  add_pair(Control::queue, Control::add, 8, 50);
  add_pair(Control::clear, Control::select, 4, 50);
  add_pair(Control::zoom_out, Control::zoom_in, 8, 44);
}

void add_rail(FrameBuilder& b, const PhoneGeometry& g) {
  const i32 slots = std::min(rail_capacity(b.view), b.hud.rail_count), height = b.pt(44);
  for (i32 i = 0; i < slots; ++i) {
    // The last slot is MORE, however few fit: with 7 wanted and room for 5, items 0 to 3 are
    // orders and item 4 is MORE.
    b.add(i + 1 < slots ? Control::rail_order : Control::more,
          {g.rail_x, g.rail_top + i * (height + b.pt(4)), b.pt(64), height}, Anchor::free, i);
  }
}

void add_top_strip(FrameBuilder& b, const PhoneGeometry& g, i32 x0) {
  const i32 x1 = g.pause.x - b.pt(12), width = std::min(x1 - x0, b.pt(420));
  // Without room between column and PAUSE, the bar, banner and hint are all left out.
  if (width <= 0) return;
  b.frame.top_bar = {x0, b.frame.inner.y, x1 - x0, g.strip_bottom - b.frame.inner.y};
  const i32 y = g.strip_bottom + b.pt(4);
  const Rect band{b.view.centred(x0, x1, width), y, width, g.below_banner - y};
  // Banner and hint share one band, so a shown banner takes the hint's place.
  if (b.hud.banner.shown) return b.add_banner(band);
  b.frame.hint = band;
}

void add_sheet(FrameBuilder& b, const PhoneGeometry& g, const Rect& select) {
  const i32 top = g.below_banner + b.pt(8), floor = bottom(b.frame.inner);
  if (b.hud.sheet == Sheet::more) return add_more_sheet(b, g.rail_x - b.pt(8), top, floor);
  if (b.hud.sheet == Sheet::drawer) return add_drawer(b);
  const i32 beside_column = g.column_right + b.pt(8), end = right(b.frame.inner);
  Rect panel = b.menu_panel(end - beside_column, floor - top);
  if (b.hud.sheet == Sheet::select) {
    panel.x = std::min(beside_column, end - panel.width);
    panel.y = b.view.centred(select.y, bottom(select), panel.height);
    return b.add_menu(panel, top, floor);
  }
  // The panel ends beside the rail if that leaves the left column free. A wider one starts beside
  // the column and reaches over the rail, but no further than the inner edge.
  panel.x = std::max(g.rail_x - b.pt(8) - panel.width, std::min(beside_column, end - panel.width));
  panel.y = g.rail_top;
  b.add_menu(panel, b.frame.inner.y, floor);
}

}  // namespace

void arrange_phone(FrameBuilder& b) {
  const PhoneGeometry g = phone_geometry(b.view, b.hud.banner.shown);
  const Rect safe = b.view.safe_area();
  // Must be set before the columns, strip and sheets, which measure from it. It is the same
  // rectangle `phone_geometry` works from.
  b.frame.inner = grown(safe, -b.pt(8));
  add_left_column(b, g);
  b.add(Control::pause, g.pause);
  b.add(Control::menu, g.menu);
  add_rail(b, g);

  const i32 left = g.column_right + b.pt(12), x1 = g.rail_x - b.pt(12);
  const i32 x0 = b.hud.sheet == Sheet::drawer ? safe.x + b.pt(drawer_width) + b.pt(12) : left;
  add_top_strip(b, g, x0);
  // The chips leave 52 points for STORE, which is placed at the x they answer.
  const i32 store = b.add_group_chips({x0, g.bottom_row, x1 - x0 - b.pt(52), b.pt(44)}, 52, 4);
  b.add(Control::store, {store, g.bottom_row, b.pt(52), b.pt(44)});
  b.add_placement(left, x1, x1, bottom(b.frame.inner));
  b.set_overlay(left, g.below_banner + b.pt(8), x1, g.bottom_row - b.pt(8));
  // Relies on `add_left_column` having added SELECT; the result of `find` is used without a check.
  add_sheet(b, g, b.frame.find(Control::select)->rect);
}

}  // namespace zq::ui::touch_hud
