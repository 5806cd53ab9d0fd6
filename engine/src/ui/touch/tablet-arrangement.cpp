// On a tablet the game keeps its panels, and the controls stand along the edges of the battlefield.
#include <algorithm>

#include "ui/touch/frame-builder.h"

namespace zq::ui::touch_hud {
namespace {

// The shared guide lines of the arrangement. `top` is known only once `add_menu_button` has
// answered, so the right column and the sheets must come after it.
struct Lines {
  Rect field;
  i32 left_x = 0, right_x = 0;  // of the columns
  i32 top = 0;                  // of the right one, below MENU
  i32 row_y = 0, floor = 0;     // of the bottom row
};

// From the floor up. Answers its top.
i32 add_left_column(FrameBuilder& b, const Lines& lines) {
  // Starts one gap below the floor, because `next` takes off a gap before each button; the lowest
  // then ends exactly on the floor.
  i32 y = lines.floor + b.pt(6);
  const auto next = [&](f32 height) {
    y -= b.pt(6) + b.pt(height);
    return Rect{lines.left_x, y, b.pt(76), b.pt(height)};
  };
  // Each call moves further up, so the order of these names is the order on screen from the
  // bottom: CLEAR, ADD, QUEUE.
  const Rect clear = next(52), add = next(52), queue = next(62);
  if (b.hud.build_page_shown) b.add(Control::times_five, next(44));
  const i32 below_banner = lines.field.y + 2 * b.pt(8) + b.pt(36);
  // FORCE is left out when its 44 points and the gap would reach into the band kept for the
  // banner.
  if (b.hud.pad.force_shown && y - b.pt(6) - b.pt(44) >= below_banner) b.add(Control::force, next(44));
  b.add(Control::queue, queue);
  b.add(Control::add, add);
  b.add(Control::clear, clear);
  return y;
}

// In the empty end of the top bar, where there is one. Answers where the right column goes on.
i32 add_menu_button(FrameBuilder& b, const Lines& lines) {
  const Rect safe = b.view.safe_area();
  const i32 bar = b.view.top_bar_height - safe.y, end = right(safe) - b.pt(8), top = lines.field.y + b.pt(8);
  // The bar must have 60 points free beside the picture and be 36 high. Otherwise MENU heads the
  // right column, which then starts 50 points lower.
  if (right(safe) - b.view.picture_right >= b.pt(60) && bar >= b.pt(36)) {
    const i32 x = std::max(b.view.picture_right + b.pt(4), end - b.pt(80));
    b.add(Control::menu, {x, safe.y, end - x, bar}, Anchor::fixed);
    return top;
  }
  b.add(Control::menu, {lines.right_x, top, b.pt(60), b.pt(44)});
  return top + b.pt(44) + b.pt(6);
}

void add_right_column(FrameBuilder& b, const Lines& lines) {
  using enum Control;
  // PAUSE, CENTRE, FOLLOW, NEXT and INFO are always counted; SPEED and CHAT count under the same
  // conditions as the skip in the loop, and the two must agree.
  const i32 count = 5 + !b.hud.speed_locked + b.hud.multiplayer, gap = b.pt(6);
  // Shares the height left after the gaps. At one pixel a point, 7 buttons in 400 get (400 - 36) /
  // 7 = 52.
  const i32 height = std::clamp((lines.floor - lines.top + (1 - count) * gap) / count, b.pt(44), b.pt(52));
  i32 y = lines.top;
  for (const Control control : {pause, speed, chat, centre, follow, next, info}) {
    if ((control == speed && b.hud.speed_locked) || (control == chat && !b.hud.multiplayer)) continue;
    // When even 44 points are too many, `y` still moves on, so buttons drop out from the end of
    // the list.
    if (y + height <= lines.floor) b.add(control, {lines.right_x, y, b.pt(60), height});
    y += height + gap;
  }
}

// Answers where SELECT begins.
i32 add_bottom_row(FrameBuilder& b, const Lines& lines) {
  const i32 x0 = lines.left_x + b.pt(76) + b.pt(12), height = b.pt(52);
  // Sets aside STORE, a gap and SELECT, plus 8 points before the right column; the chips get the
  // rest.
  const i32 room = lines.right_x - b.pt(8) - x0 - (b.pt(6) + b.pt(70) + b.pt(100));
  const i32 store = b.add_group_chips({x0, lines.row_y, room, height}, 70, 6), select = store + b.pt(70) + b.pt(6);
  b.add(Control::store, {store, lines.row_y, b.pt(70), height});
  b.add(Control::select, {select, lines.row_y, b.pt(100), height});
  return select;
}

void add_banner(FrameBuilder& b, const Lines& lines) {
  if (!b.hud.banner.shown) return;
  Rect rect{b.view.centred(lines.field.x, right(lines.field), b.pt(420)), lines.field.y + b.pt(8), b.pt(420), b.pt(36)};
  // Needs the controls placed first. If the centred banner would touch any, it moves against the
  // right column, and gets narrower than 420 points where the field is too small.
  if (!empty(b.bounds_of_overlapping(rect))) {
    rect.x = std::max(lines.field.x + b.pt(8), lines.right_x - b.pt(428));
    rect.width = lines.right_x - b.pt(8) - rect.x;
  }
  b.add_banner(rect);
}

void add_sheet(FrameBuilder& b, const Lines& lines, i32 select_x) {
  const i32 top = lines.field.y + b.pt(8), above_row = lines.row_y - b.pt(8);
  Rect panel = b.menu_panel(lines.field.width, above_row - top);
  panel.x = lines.right_x - b.pt(8) - panel.width;
  if (b.hud.sheet == Sheet::select) {
    panel.x = std::max(lines.field.x + b.pt(8), std::min(select_x, panel.x));
    panel.y = above_row;
    return b.add_menu(panel, top, above_row);
  }
  // `lines.top` is lower than `top` only when MENU stands in the column; the panel then opens
  // beneath it.
  panel.y = lines.top > top ? lines.top + b.pt(2) : top;
  const ControlRect* speed = b.frame.find(Control::speed);
  // SPEED may be missing, locked or for want of room; the speed sheet then lines up with PAUSE.
  if (const ControlRect* opener = speed ? speed : b.frame.find(Control::pause); opener && b.hud.sheet == Sheet::speed) {
    panel.y = b.view.centred(opener->rect.y, bottom(opener->rect), panel.height);
  }
  b.add_menu(panel, top, lines.floor);
}

}  // namespace

void arrange_tablet(FrameBuilder& b) {
  Lines lines{b.view.field()};
  lines.left_x = lines.field.x + b.pt(12);
  lines.right_x = right(lines.field) - b.pt(68);
  lines.floor = bottom(lines.field) - b.pt(8);
  lines.row_y = lines.floor - b.pt(52);

  const i32 column_top = add_left_column(b, lines);
  lines.top = add_menu_button(b, lines);
  add_right_column(b, lines);
  const i32 select_x = add_bottom_row(b, lines);
  add_banner(b, lines);
  const i32 x_max = lines.right_x - b.pt(8);
  b.add_placement(lines.field.x, right(lines.field), x_max, lines.floor);

  const ControlRect* menu = b.frame.find(Control::menu);
  // MENU is added on both paths of `add_menu_button`, so `menu` is not null here. The overlay
  // stays below it and the banner.
  const i32 overlay_top = std::max({lines.field.y, bottom(menu->rect), bottom(b.frame.banner)});
  b.set_overlay(lines.field.x, overlay_top, x_max, std::min(lines.row_y, column_top) - b.pt(8));
  add_sheet(b, lines, select_x);
}

}  // namespace zq::ui::touch_hud
