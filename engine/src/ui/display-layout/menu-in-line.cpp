/*
 * Stacks the groups of a menu in one column with a common left edge and puts its lowest row of
 * buttons at the foot of the window. Sizes are found by trial: everything is laid out at full
 * share of the width, then at smaller ones until the height suffices. The pieces are the heading,
 * if there is one, then the groups, then the buttons, and the final spreading counts on that
 * order.
 */
#include "ui/display-layout/menu-in-line.h"

#include <algorithm>

#include "ui/display-layout/menu-groups.h"

namespace zq::ui::display_layout {
namespace {

constexpr i32 margin = 10, gap = 8;  // in points
constexpr f64 much_larger = 1.5;     // than drawn: letters would differ too much from those of wide groups
constexpr f64 smallest_scale = 0.3, scale_step = 0.02;

i32 scaled(i32 length, f64 scale) { return static_cast<i32>(length * scale); }

// The gadgets begin at `x`, and what surrounds them at `y`.
MenuPiece piece_at(const Rect& gadgets, const Rect& source, i32 x, i32 y, f64 scale) {
  // `source` begins left of the gadgets, so the window moves left by the same distance, scaled.
  // That keeps the gadgets themselves in line, whatever border each has.
  return {source,
          {x - scaled(gadgets.x - source.x, scale), y, scaled(source.width, scale), scaled(source.height, scale)}};
}

// The first begins at the left edge, the last ends at the right one.
i32 put_buttons(std::span<const Rect> buttons, i32 left, i32 room, i32 height, std::vector<MenuPiece>& pieces) {
  if (buttons.empty()) return 0;
  i32 width = 0, highest = 1;
  for (const Rect& button : buttons) width += button.width, highest = std::max(highest, button.height);
  // Two buttons of 100 by 22 in a room of 300 could be 2 times as large by height, but only 1.46
  // by width, so each becomes 146 wide.
  const f64 scale = std::min(f64{1.0 * room - gap * (static_cast<i32>(buttons.size()) - 1)} / width,
                             f64{1.0 * finger_button} / highest);
  const i32 foot = scaled(highest, scale) + margin;
  for (i32 x = left; const Rect& button : buttons) {
    const i32 own = scaled(button.width, scale);
    const bool last = buttons.size() > 1 && &button == &buttons.back();
    const Rect source{button.x - border, button.y - border, button.width + 2 * border, button.height + 2 * border};
    // Placed from the right, the last one meets the edge even where rounding down or the limit on
    // height leaves room over.
    pieces.push_back(piece_at(button, source, last ? left + room - own : x, height - foot - border, scale));
    x += own + gap;
  }
  return foot;
}

}  // namespace

std::vector<MenuPiece> arrange_in_line(const PhoneMenu& menu, i32 width, i32 height) {
  std::vector<Rect> groups = group(menu.gadgets), buttons;
  if (groups.empty() || width <= 0 || height <= 0) return {};
  const i32 last_row = foot_of(*std::ranges::max_element(groups, {}, foot_of)) - last_row_room;
  const auto leaves = [&](const Rect& rect) { return rect.y >= last_row; };
  std::ranges::copy_if(groups, std::back_inserter(buttons), leaves);
  std::erase_if(groups, leaves);
  put_in_reading_order(groups);
  std::ranges::sort(buttons, {}, &Rect::x);
  std::vector<Rect> sources, all = groups;
  all.insert(all.end(), buttons.begin(), buttons.end());
  // Measured against the buttons too, so that the lowest group doesn't take picture that belongs
  // to them. `sources[i]` goes with `groups[i]`, so the order must be settled before.
  for (const Rect& rect : groups) sources.push_back(with_surroundings(rect, all, menu.heading, true, menu.panel));

  std::vector<MenuPiece> pieces;
  i32 top = 0;
  if (const auto& heading = menu.heading) {
    const f64 scale = std::min(f64{1.0 * width} / heading->width, 1.0);
    top = scaled(heading->height, scale);
    pieces.push_back({*heading, {0, 0, scaled(heading->width, scale), top}});
  }
  const std::size_t first = pieces.size();
  for (f64 share = 1; share > smallest_scale; share -= scale_step) {
    // Drops the try before, but keeps the heading, whose size doesn't change.
    pieces.resize(first);
    const i32 room = scaled(width - 2 * margin, share), left = (width - room) / 2;
    i32 y = top;
    for (std::size_t i = 0; i < groups.size(); ++i) {
      const f64 scale = std::min(f64{1.0 * room} / groups[i].width, much_larger * share);
      pieces.push_back(piece_at(groups[i], sources[i], left, y, scale));
      y += pieces.back().window.height;
    }
    const i32 rest = height - y - put_buttons(buttons, left, room, height, pieces);
    // If no share is small enough, the pieces of the last try remain, without spreading.
    if (rest < 0) continue;
    // With 40 points left and three groups, they move down by 10, 20 and 30, and 10 stay free
    // above the buttons.
    for (std::size_t i = 0; i < groups.size(); ++i)
      pieces[first + i].window.y += rest * (static_cast<i32>(i) + 1) / (static_cast<i32>(groups.size()) + 1);
    break;
  }
  return pieces;
}

}  // namespace zq::ui::display_layout
