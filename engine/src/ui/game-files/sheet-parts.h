// Sheet parts: headers, buttons and columns, which all full-window sheets put together alike.
#pragma once

#include "ui/game-files/sheet-text.h"

namespace zq::ui::game_files {

// In points, as all sizes of sheets.
struct HeaderSizes {
  f32 height, pad, mark, text, gap, version;
};
inline constexpr f32 control_height = 44;

// Across the top of `area`. Right of `end` there is something else.
void add_header(const SheetText& text, std::vector<Item>& items, const HeaderSizes& sizes, const Rect& area, i32 end,
                std::string_view version, std::string_view name);

struct ButtonFace {
  std::string_view label;
  ItemRole role = ItemRole::secondary_button;
  Glyph glyph = Glyph::none;
  bool enabled = true;
  f32 glyph_size = 0;  // 0: that of the text
};
struct ButtonSizes {
  f32 text, pad, least_width = 0;
};
i32 button_width(const SheetText& text, const ButtonFace& face, const ButtonSizes& sizes);
Item button_item(const SheetText& text, const Rect& rect, const ButtonFace& face, f32 text_size);

// Buttons at the left and at the right end of a row, or one after the other on as many lines as they need. `row` is
// where the first line is; answers the height of all.
i32 place_buttons(std::span<const i32> left_widths, std::span<const i32> right_widths, const Rect& row, i32 gap,
                  std::vector<Rect>& places);

// A column of three blocks. When they don't fit, the middle one scrolls; in very small windows all do.
struct ColumnHeights {
  i32 head = 0, body = 0, foot = 0;
};
struct ColumnPlaces {
  i32 head = 0, body = 0, foot = 0;  // tops
  i32 overflow = 0;
  Rect scroll_view, body_clip, other_clip;  // empty: nothing scrolls
};
ColumnPlaces place_column(const SheetText& text, const ColumnHeights& heights, const Rect& room, i32 block_gap,
                          i32 scrolled);

void place_items(std::vector<Item>& from, std::vector<Item>& to, i32 down, const Rect& clip);

// The box under a point, or the nearest one within the radius. A box that can't be used still covers what lies under
// it. Boxes have a rect, a clip, and say whether they are enabled; `counts` tells which take part.
Rect visible_part(const Rect& rect, const Rect& clip);
f64 distance_to(const Rect& rect, Point point);

template <class Box, class Counts>
const Box* pressed_box(std::span<const Box> boxes, Point point, i32 radius, const Counts& counts) {
  const Box* nearest = nullptr;
  f64 best = 0;
  for (std::size_t i = boxes.size(); i-- > 0;) {
    const Box& box = boxes[i];
    const Rect seen = visible_part(box.rect, box.clip);
    if (!counts(box) || seen.width <= 0 || seen.height <= 0) continue;
    const f64 distance = distance_to(seen, point);
    if (distance == 0) return box.enabled ? &box : nullptr;
    if (!box.enabled || distance > radius || (nearest && distance >= best)) continue;
    nearest = &box;
    best = distance;
  }
  return nearest;
}

}  // namespace zq::ui::game_files
