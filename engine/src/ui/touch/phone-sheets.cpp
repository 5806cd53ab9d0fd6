/*
 * Lays out the two phone sheets that hold the game's own buttons: the further orders, and the
 * build drawer. Each works out a `Grid` that fits its space, then writes the cells as plain
 * rectangles into the frame, while tabs, arrows and the lower buttons are added as controls
 * anchored to the sheet. Cells are appended in item order, so a cell's index is that of its item.
 */
#include "ui/touch/phone-sheets.h"

#include <algorithm>

namespace zq::ui::touch_hud {
namespace {

// Cells of one size in rows.
struct Grid {
  i32 count = 0, columns = 1;
  i32 width = 0, cell_height = 0;  // of a cell

  // Rounds up: 7 cells in 3 columns take 3 rows. `columns` must be at least 1.
  i32 rows() const { return (count + columns - 1) / columns; }
  // Each row brings a gap, and the last one is taken off again. With no rows that would be
  // negative, hence the 0.
  i32 height(const FrameBuilder& b) const { return std::max(0, rows() * (cell_height + b.pt(4)) - b.pt(4)); }
};

// Appends after the cells already there and does not check for room; callers keep the total within
// `most_cells`.
void add_grid(const FrameBuilder& b, Cells& cells, const Grid& grid, Point at) {
  for (i32 i = 0; i < grid.count; ++i) {
    cells.rects[cells.count++] = {at.x + i % grid.columns * (grid.width + b.pt(4)),
                                  at.y + i / grid.columns * (grid.cell_height + b.pt(4)), grid.width, grid.cell_height};
  }
}

// The largest pictures with which all of them fit; of equal ones the lowest grid.
Grid picture_grid(const FrameBuilder& b, i32 width, i32 height) {
  const i32 gap = b.pt(4);
  Grid best;
  for (i32 columns = 1; columns <= 6; ++columns) {
    Grid grid{std::min<i32>(b.hud.drawer_items, most_cells), columns};
    // An empty drawer has no rows, and the height is divided by this.
    const i32 rows = std::max(1, grid.rows());
    grid.width = grid.cell_height =
        std::min({b.pt(84), (width - (columns - 1) * gap) / columns, (height + gap) / rows - gap});
    // Columns grow, so `>=` lets a tie go to the wider, lower grid. In the drawer's 260 points, 3
    // columns still allow 84 points each but 4 only 62, so given enough height 3 wins over 1 and
    // 2.
    if (grid.width >= best.width) best = grid;
  }
  return best;
}

void add_drawer_heading(FrameBuilder& b, const Rect& heading) {
  const i32 margin = b.pt(8), gap = b.pt(4), button = b.pt(44), tab = b.pt(84);
  const i32 x = heading.x + margin, y = heading.y + margin, last = right(heading) - margin - button;
  b.add(Control::close_drawer, {x, y, button, button}, Anchor::sheet);
  if (b.hud.build_pages > 1) {
    b.add(Control::page_previous, {last - gap - button, y, button, button}, Anchor::sheet);
    b.add(Control::page_next, {last, y, button, button}, Anchor::sheet);
  }
  // The tabs end at 56 + 36 = 92 points, which leaves 8 of the 100 that `add_drawer` keeps for the
  // heading.
  const i32 tabs = heading.y + b.pt(56), tab_height = b.pt(36);
  b.add(Control::build_tab, {x, tabs, tab, tab_height}, Anchor::sheet);
  b.add(Control::orders_tab, {x + tab + gap, tabs, tab, tab_height}, Anchor::sheet);
  b.add(Control::times_five, {x + 2 * (tab + gap), tabs, button, tab_height}, Anchor::sheet);
}

}  // namespace

// Buttons get narrower before one is left out.
void add_more_sheet(FrameBuilder& b, i32 end, i32 top, i32 floor) {
  constexpr i32 most = most_cells;
  const i32 margin = b.pt(8), gap = b.pt(4);
  const i32 inside = std::min(b.pt(420), end - b.frame.inner.x) - 2 * margin;
  // Toggles take their cells first and orders get what is left, as both go into `more_cells`.
  const i32 toggles = std::min<i32>(b.hud.more_toggles, most),
            orders = std::min<i32>(b.hud.more_orders, most - toggles);
  const auto grid = [&](i32 count, i32 columns, f32 height) {
    return Grid{count, columns, (inside - (columns - 1) * gap) / columns, b.pt(height)};
  };
  Grid first = grid(toggles, 2, 40), second = grid(orders, 3, 44);
  const auto height_of = [&](const Grid& cells) { return cells.count > 0 ? cells.height(b) + margin : 0; };
  const auto height = [&] { return 2 * margin + height_of(first) + height_of(second) + b.pt(48); };
  // Toggles go from 2 to 4 columns first, then orders from 3 to 6. At 6 the loop ends even if the
  // sheet is still too high. The lambdas read the grids by reference, so each test sees the new
  // ones.
  while (height() > floor - top && second.columns < 6) {
    first.columns < 4 ? first = grid(toggles, first.columns + 1, 40) : second = grid(orders, second.columns + 1, 44);
  }

  const Rect panel = b.frame.sheet = {end - inside - 2 * margin, floor - height(), inside + 2 * margin, height()};
  const i32 x = panel.x + margin;
  i32 y = panel.y + margin;
  for (const Grid& cells : {first, second}) {
    add_grid(b, b.frame.more_cells, cells, {x, y});
    y += height_of(cells);
  }
  const i32 third = grid(3, 3, 48).width;
  b.add(Control::more_action, {x, y, third, b.pt(48)}, Anchor::sheet, 0);
  // The second button takes the rest of the row, including pixels lost when dividing by three.
  const i32 rest = x + third + gap;
  b.add(Control::more_action, {rest, y, right(panel) - margin - rest, b.pt(48)}, Anchor::sheet, 1);
}

void add_drawer(FrameBuilder& b) {
  const Rect safe = b.view.safe_area();
  const i32 margin = b.pt(8), heading = b.pt(100), width = b.pt(drawer_width) - 2 * margin;
  const Grid grid = picture_grid(b, width, safe.height - heading - margin);
  const Rect panel = b.frame.sheet = {safe.x, safe.y, width + 2 * margin, safe.height};
  add_drawer_heading(b, {panel.x, panel.y, panel.width, heading});

  const Rect area{panel.x + margin, panel.y + heading, width, grid.height(b)};
  add_grid(b, b.frame.drawer_cells, grid, {area.x, area.y});
  b.frame.drawer_area = area;
}

}  // namespace zq::ui::touch_hud
