/*
 * Places touch controls, the placement button and menus into a frame that is built up step by
 * step. Order counts: the placement button dodges the controls that were added before it, and the
 * overlay ends above that button if it is already there. A menu is first measured, then placed by
 * the caller and filled with its items.
 */
#include "ui/touch/frame-builder.h"

#include <algorithm>

#include "ui/touch/hud-texts.h"

namespace zq::ui::touch_hud {

void FrameBuilder::add(Control control, const Rect& rect, Anchor anchor, i32 item) {
  // Controls beyond the limit are dropped. `anchors` and `frame.controls` share their indices, so
  // both are written together.
  if (frame.count == most_controls) return;
  anchors[frame.count] = anchor;
  frame.controls[frame.count++] = {control, static_cast<u8>(item), rect};
}

Rect FrameBuilder::share_of(const Rect& row, i32 index, i32 count) const {
  // The row is widened by one gap, which each share then gives up at its end. With 4 pixels for a
  // gap, three shares of 320 are 104 wide, and the last ends at 320.
  const i32 width = row.width + pt(4), from = width * index / count, to = width * (index + 1) / count;
  return {row.x + from, row.y, to - from - pt(4), row.height};
}

Rect FrameBuilder::bounds_of_overlapping(const Rect& rect) const {
  Rect bounds;
  for (const ControlRect& control : frame.all()) {
    const Rect& other = control.rect;
    if (!overlap(rect, other)) continue;
    // The first hit replaces the empty bounds, which would otherwise pull the corner 0, 0 into the
    // union.
    if (empty(bounds)) bounds = other;
    const i32 x = std::min(bounds.x, other.x), y = std::min(bounds.y, other.y);
    bounds = {x, y, std::max(right(bounds), right(other)) - x, std::max(bottom(bounds), bottom(other)) - y};
  }
  return bounds;
}

i32 FrameBuilder::add_group_chips(const Rect& row, f32 chip_points, f32 gap_points) {
  const i32 groups = static_cast<i32>(std::ranges::count_if(hud.group_sizes, [](u16 size) { return size != 0; }));
  const i32 gap = pt(gap_points);
  i32 width = pt(chip_points), x = row.x;
  // Chips shrink to fit, but not below 44 points. At one pixel a point, six chips of 60 with gaps
  // of 4 need 384; in a row of 300 they become 300 / 6 - 4 = 46.
  if (groups > 0 && groups * (width + gap) > row.width) width = std::max(pt(44), row.width / groups - gap);
  for (u8 group = 1; group <= group_count && x + width + gap <= right(row); ++group) {
    if (hud.group_sizes[group] == 0) continue;
    add(Control::group, {x, row.y, width, row.height}, Anchor::free, group);
    x += width + gap;
  }
  return x;
}

void FrameBuilder::add_banner(const Rect& rect) {
  frame.banner = rect;
  add(Control::cancel_order, {right(rect) - pt(44), rect.y, pt(44), rect.height}, Anchor::banner);
}

void FrameBuilder::add_placement(i32 x0, i32 x1, i32 x_max, i32 y_bottom) {
  if (!hud.placement.active) return;
  Rect button{view.centred(x0, x1, pt(140)), y_bottom - pt(48), pt(140), pt(48)};
  // Each attempt tries the place to the right of what is in the way, and moves above it if that is
  // taken or passes `x_max`. The new height may meet other controls, so it is checked again, four
  // times at most.
  for (int attempt = 0; attempt < 4; ++attempt) {
    const Rect in_the_way = bounds_of_overlapping(button);
    if (empty(in_the_way)) break;
    const Rect beside{right(in_the_way) + pt(12), button.y, button.width, button.height};
    if (right(beside) <= x_max && empty(bounds_of_overlapping(beside))) {
      button = beside;
    } else {
      button.y = in_the_way.y - pt(8) - button.height;
    }
  }
  frame.placement = button;
  add(Control::cancel_placement, button, Anchor::placement);
}

void FrameBuilder::set_overlay(i32 x0, i32 y0, i32 x1, i32 y1) {
  if (!empty(frame.placement)) y1 = std::min(y1, frame.placement.y - pt(8));
  frame.overlay = {x0, y0, std::max(0, x1 - x0), std::max(0, y1 - y0)};
}

Rect FrameBuilder::menu_panel(i32 width, i32 height) const {
  const i32 items = menu_item_count(hud.sheet);
  if (items == 0) return {};
  const auto extent = [this](i32 count, f32 each) { return count * pt(each) + 2 * pt(8) + (count - 1) * pt(4); };
  const auto rows_high = [&](i32 columns) { return extent((items + columns - 1) / columns, 44); };
  // Nine items at one pixel a point need 252 pixels in two columns, but 156 in three. A room 200
  // high thus gets three.
  i32 columns = hud.sheet == Sheet::select ? 2 : 1;
  while (columns > 1 && columns < 4 && rows_high(columns) > height) ++columns;
  if (extent(columns, 160) > width && rows_high(1) <= height) columns = 1;
  return {0, 0, std::min(width, extent(columns, 160)), rows_high(columns)};
}

void FrameBuilder::add_menu(Rect panel, i32 y_min, i32 y_max) {
  if (empty(panel)) return;
  // A panel too tall for the room keeps its top at `y_min`.
  panel.y = std::max(y_min, std::min(panel.y, y_max - panel.height));
  frame.sheet = panel;
  const i32 items = menu_item_count(hud.sheet);
  // Undoes the height from `menu_panel`: (156 - 16 + 4) / 48 is 3 rows. Items then run down each
  // column before the next one begins.
  const i32 rows = std::max(1, (panel.height - 2 * pt(8) + pt(4)) / std::max(1, pt(44) + pt(4)));
  const Rect row{panel.x + pt(8), panel.y + pt(8), panel.width - 2 * pt(8), pt(44)};
  for (i32 i = 0; i < items; ++i) {
    Rect item = share_of(row, i / rows, (items + rows - 1) / rows);
    item.y += i % rows * (pt(44) + pt(4));
    add(Control::menu_item, item, Anchor::sheet, i);
  }
}

}  // namespace zq::ui::touch_hud
