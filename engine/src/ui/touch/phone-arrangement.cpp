// On a phone the controls take the place of the game's column and bars.
#include <algorithm>

#include "ui/touch/frame-builder.h"

namespace zq::ui::touch_hud {
namespace {

constexpr f32 drawer_width = 276;

// On a phone held upright it lies at the foot, so that the battle stays in sight.
bool drawer_at_foot(const Viewport& view) { return view.safe_area().height > view.safe_area().width; }

// The minimap leaves the buttons below it their room.
void add_left_column(FrameBuilder& b, const PhoneGeometry& g) {
  constexpr f32 below_minimap = 216;
  const i32 minimap = std::min(b.pt(104), bottom(b.frame.inner) - g.menu.y - b.pt(below_minimap));
  i32 y = g.menu.y;
  if (b.hud.sheet != Sheet::drawer || drawer_at_foot(b.view)) b.frame.minimap = {g.column_x, y, minimap, minimap};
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
  const i32 slots = std::min(rail_capacity(b.view), b.hud.rail_count);
  for (i32 i = 0; i < slots; ++i) {
    b.add(i + 1 < slots ? Control::rail_order : Control::more,
          {g.rail_x, g.rail_top + i * (b.pt(44) + b.pt(4)), b.pt(64), b.pt(44)}, Anchor::free, i);
  }
}

void add_top_strip(FrameBuilder& b, const PhoneGeometry& g, i32 x0) {
  const i32 x1 = g.strip_right, width = std::min(x1 - x0, b.pt(420));
  if (width <= 0) return;
  b.frame.top_bar = {x0, g.strip_bottom - b.pt(28), x1 - x0, b.pt(28)};
  const i32 y = g.strip_bottom + b.pt(4);
  const Rect band{b.view.centred(x0, x1, width), y, width, g.below_banner - y};
  if (b.hud.banner.shown) return b.add_banner(band);
  b.frame.hint = band;
}

// Cells of one size in rows. Answers where they end.
// `below`: free room under each line of cells.
i32 add_grid(const FrameBuilder& b, Cells& cells, i32 count, i32 columns, const Rect& first, i32 below = 0) {
  for (i32 i = 0; i < count; ++i) {
    cells.rects[cells.count++] = {first.x + i % columns * (first.width + b.pt(4)),
                                  first.y + i / columns * (first.height + b.pt(4) + below), first.width, first.height};
  }
  return count > 0 ? bottom(cells.all().back()) : first.y;
}

// Buttons get narrower before one is left out.
void add_more_sheet(FrameBuilder& b, const PhoneGeometry& g, i32 floor) {
  constexpr i32 most = most_cells;
  const i32 margin = b.pt(8), gap = b.pt(4), top = g.strip_bottom + gap;
  const i32 last = g.rail_x - margin, inside = std::min(b.pt(420), last - b.frame.inner.x) - 2 * margin;
  const i32 toggles = std::min<i32>(b.hud.more_toggles, most),
            orders = std::min<i32>(b.hud.more_orders, most - toggles);
  i32 toggle_columns = 2, order_columns = 3;
  const auto group_height = [&](i32 count, i32 columns, f32 each) {
    return count > 0 ? (count + columns - 1) / columns * (b.pt(each) + gap) - gap + margin : 0;
  };
  const auto height = [&] {
    return 2 * margin + group_height(toggles, toggle_columns, 40) + group_height(orders, order_columns, 44) + b.pt(48);
  };
  while (height() > floor - top && order_columns < 6) ++(toggle_columns < 4 ? toggle_columns : order_columns);

  const Rect panel = b.frame.sheet = {last - inside - 2 * margin, floor - height(), inside + 2 * margin, height()};
  const i32 x = panel.x + margin;
  const auto width = [&](i32 columns) { return (inside - (columns - 1) * gap) / columns; };
  i32 y = panel.y + margin;
  add_grid(b, b.frame.more_cells, toggles, toggle_columns, {x, y, width(toggle_columns), b.pt(40)});
  y += group_height(toggles, toggle_columns, 40);
  add_grid(b, b.frame.more_cells, orders, order_columns, {x, y, width(order_columns), b.pt(44)});
  y += group_height(orders, order_columns, 44);
  b.add(Control::more_action, {x, y, width(3), b.pt(48)}, Anchor::sheet, 0);
  const i32 second = x + width(3) + gap;
  b.add(Control::more_action, {second, y, right(panel) - margin - second, b.pt(48)}, Anchor::sheet, 1);
}

void add_drawer(FrameBuilder& b) {
  const Rect safe = b.view.safe_area();
  const bool at_foot = drawer_at_foot(b.view);
  const i32 margin = b.pt(8), button = b.pt(44), tab = b.pt(84), gap = b.pt(4), heading = b.pt(100);
  const i32 width = at_foot ? safe.width - 2 * margin : 3 * tab + 2 * gap;
  // A full page has its place, too, in smaller squares.
  const i32 count = std::min<i32>(b.hud.drawer_items, most_cells), most = at_foot ? safe.height / 2 : safe.height;
  i32 columns = std::max(3, (width + gap) / (tab + gap)), cell = std::min(tab, (width - 2 * gap) / 3);
  i32 captions = b.hud.drawer_offers.empty() ? 0 : b.pt(offer_height);
  const auto rows = [&] { return std::max(0, most - heading - margin + gap) / std::max(1, cell + gap + captions); };
  if (columns * rows() < count) captions = 0;
  while (columns * rows() < count && columns < 6) {
    ++columns;
    cell = (width - (columns - 1) * gap) / columns;
  }
  const i32 used = std::min(rows(), (count + columns - 1) / columns);
  const i32 height = at_foot ? heading + std::max(used, 1) * (cell + gap + captions) + margin : safe.height;
  const Rect panel = b.frame.sheet = {safe.x, bottom(safe) - height, at_foot ? safe.width : b.pt(drawer_width), height};

  const i32 x = panel.x + margin;
  i32 y = panel.y + margin;
  b.add(Control::close_drawer, {x, y, button, button}, Anchor::sheet);
  if (b.hud.build_pages > 1) {
    const i32 last = right(panel) - margin - button;
    b.add(Control::page_previous, {last - gap - button, y, button, button}, Anchor::sheet);
    b.add(Control::page_next, {last, y, button, button}, Anchor::sheet);
  }
  y = panel.y + b.pt(56);
  b.add(Control::build_tab, {x, y, tab, b.pt(36)}, Anchor::sheet);
  b.add(Control::orders_tab, {x + tab + gap, y, tab, b.pt(36)}, Anchor::sheet);
  b.add(Control::times_five, {x + 2 * (tab + gap), y, button, b.pt(36)}, Anchor::sheet);

  y = panel.y + heading;
  const i32 end =
      add_grid(b, b.frame.drawer_cells, std::min(count, columns * rows()), columns, {x, y, cell, cell}, captions);
  b.frame.offers_named = captions > 0;
  b.frame.drawer_area = {x, y, width, end - y};
}

void add_sheet(FrameBuilder& b, const PhoneGeometry& g, const Rect& select) {
  const i32 top = g.below_banner + b.pt(8), floor = bottom(b.frame.inner);
  if (b.hud.sheet == Sheet::more) return add_more_sheet(b, g, floor);
  if (b.hud.sheet == Sheet::drawer) return add_drawer(b);
  const i32 beside_column = g.column_right + b.pt(8), end = right(b.frame.inner);
  Rect panel = b.menu_panel(end - beside_column, floor - top);
  if (b.hud.sheet == Sheet::select) {
    panel.x = std::min(beside_column, end - panel.width);
    panel.y = b.view.centred(select.y, bottom(select), panel.height);
    return b.add_menu(panel, top, floor);
  }
  panel.x = std::max(g.rail_x - b.pt(8) - panel.width, std::min(beside_column, end - panel.width));
  panel.y = g.rail_top;
  b.add_menu(panel, b.frame.inner.y, floor);
}

}  // namespace

void arrange_phone(FrameBuilder& b) {
  const PhoneGeometry g = phone_geometry(b.view, b.hud.banner.shown);
  const Rect safe = b.view.safe_area();
  b.frame.inner = grown(safe, -b.pt(8));
  add_left_column(b, g);
  b.add(Control::pause, g.pause);
  b.add(Control::menu, g.menu);
  add_rail(b, g);

  const i32 left = g.column_right + b.pt(12), x1 = g.rail_x - b.pt(12);
  const bool drawer_beside = b.hud.sheet == Sheet::drawer && !drawer_at_foot(b.view);
  const i32 x0 = drawer_beside ? safe.x + b.pt(drawer_width) + b.pt(12) : left;
  add_top_strip(b, g, drawer_beside ? x0 : g.strip_x);
  const i32 store = b.add_group_chips({x0, g.bottom_row, x1 - x0 - b.pt(52), b.pt(44)}, 52, 4);
  b.add(Control::store, {store, g.bottom_row, b.pt(52), b.pt(44)});
  b.set_overlay(left, std::max(g.below_banner, bottom(g.menu)) + b.pt(8), x1, g.bottom_row - b.pt(8));
  add_sheet(b, g, b.frame.find(Control::select)->rect);
}

}  // namespace zq::ui::touch_hud
