// Menu groups: the gadgets of a menu that belong together, and what surrounds them.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "ui/display-layout/match-layout.h"

namespace zq::ui::display_layout {

inline constexpr i32 menu_width = 640;
inline constexpr i32 border = 3, lit_border = 6, side_border = 8;  // that a piece has around its gadgets
inline constexpr i32 last_row_room = 46;  // at the foot of a menu, with the buttons that leave it

inline i32 right_of(const Rect& rect) { return rect.x + rect.width; }
inline i32 foot_of(const Rect& rect) { return rect.y + rect.height; }
Rect around(const Rect& a, const Rect& b);

std::vector<Rect> group(std::span<const Rect> gadgets);

// A table that is wider than the window would have small letters. So it parts, as near its middle as no gadget is cut.
// With `names`, which will stand before each part, it parts at `widest_table`.
void part_wide(std::vector<Rect>& groups, std::span<const Rect> gadgets, i32 widest,
               const std::optional<Rect>& names = {}, i32 widest_table = 0);

// Columns before rows, each from its beginning.
void put_in_reading_order(std::span<Rect> groups);

// With its border, and with what is written above it. Of a narrow gap most belongs to what stands below it, except the
// light around a list that is chosen.
Rect with_surroundings(const Rect& rect, std::span<const Rect> groups, const std::optional<Rect>& heading,
                       bool captions, const Rect& panel);

}  // namespace zq::ui::display_layout
