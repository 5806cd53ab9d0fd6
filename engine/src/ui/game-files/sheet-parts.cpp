/*
 * Measures and places the pieces that sheets are made of: the header, buttons, rows of buttons and
 * the column of head, body and foot. A button's width is found first, the row then gives it a
 * place, and only after that is its label fitted to the room it really got. The column is placed
 * from heights alone, so its blocks can be laid out from their own top and moved into position
 * afterwards. Nothing is kept between calls.
 */
#include "ui/game-files/sheet-parts.h"

#include <numeric>

#include "data/languages.h"

namespace zq::ui::game_files {
namespace {

// In points. The body scrolls by itself only if at least `least_body` is left for it; the header's
// name needs more than `room_for_name`.
constexpr f32 label_inset = 4, room_for_name = 40, least_body = 96;

// The glyph and a gap of half the text size, rounded up: text of 15 pixels without a glyph size of
// its own gives 15 + 8 = 23.
i32 glyph_room(const SheetText& text, const ButtonFace& face, i32 text_size) {
  if (face.glyph == Glyph::none) return 0;
  return (face.glyph_size > 0 ? text.pixels(face.glyph_size) : text_size) + (text_size + 1) / 2;
}

i32 sum_of(std::span<const i32> widths) { return std::accumulate(widths.begin(), widths.end(), 0); }

// How far a coordinate lies beside a span of pixels.
i32 beside(i32 at, i32 start, i32 length) {
  // The last pixel of the span still counts as inside. A span from 10 with length 5 covers 10 to
  // 14, so both 9 and 15 lie 1 beside it.
  if (at < start) return start - at;
  return std::max(at - (start + length) + 1, 0);
}

}  // namespace

// Room is given out by importance: the version takes its share from the right, the title follows
// the mark, and the name is written only if the title was and enough is left.
void add_header(const SheetText& text, std::vector<Item>& items, const HeaderSizes& sizes, const Rect& area, i32 end,
                std::string_view version, std::string_view name) {
  const i32 height = text.pixels(sizes.height), gap = text.pixels(sizes.gap), mark = text.pixels(sizes.mark);
  const i32 middle = area.y + height / 2;
  add_box(items, ItemRole::header, {area.x, area.y, area.width, height}, colour::line);
  i32 start = area.x + text.pixels(sizes.pad);
  add_box(items, ItemRole::mark, {start, middle - mark / 2, mark, mark}, colour::green);
  items.back().glyph = Glyph::mark;
  start += mark + gap;
  const i32 version_width = add_line(text, items, {end, middle}, end - start, version,
                                     {sizes.version, false, colour::muted}, Anchor::right, ItemRole::version);
  if (version_width > 0) end -= version_width + gap;
  const i32 title = add_line(text, items, {start, middle}, end - start, "ZAQMIRE", {sizes.text, true, colour::light},
                             Anchor::left, ItemRole::header_text);
  start += title + gap;
  if (title == 0 || end - start <= text.pixels(room_for_name)) return;
  add_line(text, items, {start, middle}, end - start, data::languages::interface_text(name),
           {sizes.text, false, colour::muted}, Anchor::left, ItemRole::header_text);
}

i32 button_width(const SheetText& text, const ButtonFace& face, const ButtonSizes& sizes) {
  const i32 size = text.font_size(sizes.text);
  const i32 label = face.label.empty() ? 0 : text.width(face.label, size, true);
  return std::max(glyph_room(text, face, size) + label + 2 * text.pixels(sizes.pad), text.pixels(sizes.least_width));
}

Item button_item(const SheetText& text, const Rect& rect, const ButtonFace& face, f32 text_size) {
  Item item;
  item.role = face.role;
  item.rect = rect;
  item.text_size = text.font_size(text_size);
  item.bold = true;
  item.colour = face.role == ItemRole::primary_button  ? colour::on_primary
                : face.role == ItemRole::danger_button ? colour::red
                                                       : colour::soft;
  item.glyph = face.glyph;
  item.glyph_size = text.pixels(face.glyph_size);
  item.enabled = face.enabled;
  // Takes off only the small inset, not the padding that `button_width` counts, so the label is
  // cut by what the given rectangle really holds.
  const i32 room = rect.width - glyph_room(text, face, item.text_size) - 2 * text.pixels(label_inset);
  std::string label = text.fit(face.label, item.text_size, true, room);
  if (!label.empty()) item.lines.push_back(std::move(label));
  return item;
}

// With row width 300, gap 10, left 100 and right 80 and 60, 280 are needed: the right group starts
// at 150 and ends at 300. At width 270 it follows the left group at 110 instead, and buttons wrap
// when a line is full. The groups stay at least three gaps apart when set to both sides.
i32 place_buttons(std::span<const i32> left_widths, std::span<const i32> right_widths, const Rect& row, i32 gap,
                  std::vector<Rect>& places) {
  const auto count = static_cast<i32>(left_widths.size() + right_widths.size());
  if (count == 0) return 0;
  const i32 end = row.x + row.width, right_width = sum_of(right_widths) + gap * static_cast<i32>(right_widths.size());
  i32 needed = sum_of(left_widths) + sum_of(right_widths) + (count - 1) * gap;
  if (!left_widths.empty() && !right_widths.empty()) needed += 2 * gap;

  i32 x = row.x, y = row.y;
  const auto place = [&](i32 width) {
    // The first button of a line never wraps, so one that is too wide leaves no empty line above
    // it.
    if (x > row.x && x + width > end) {
      x = row.x;
      y += row.height + gap;
    }
    places.push_back({x, y, width, row.height});
    x += width + gap;
  };
  for (const i32 width : left_widths) place(width);
  if (needed <= row.width && !right_widths.empty()) x = end - right_width + gap;  // all fit on one line
  for (const i32 width : right_widths) place(width);
  return y + row.height - row.y;
}

// With room 400, head 100, body 500, foot 60 and gap 10, the body keeps 230 and scrolls alone by
// up to 270, while the foot stands at 340. With room 200 only 30 would be left, so everything
// scrolls together.
ColumnPlaces place_column(const SheetText& text, const ColumnHeights& heights, const Rect& room, i32 block_gap,
                          i32 scrolled) {
  const i32 gap = heights.body > 0 && heights.foot > 0 ? block_gap : 0;
  const i32 fixed = heights.head + gap + heights.foot, body_room = room.height - fixed;
  ColumnPlaces places;
  places.overflow = std::max(fixed + heights.body - room.height, 0);
  const bool only_body = places.overflow > 0 && heights.body > 0 && body_room >= text.pixels(least_body);
  const i32 offset = std::clamp(scrolled, 0, places.overflow), body_top = room.y + heights.head;
  places.head = room.y - (only_body ? 0 : offset);
  places.body = body_top - offset;
  places.foot = only_body ? body_top + body_room + gap : places.body + heights.body + gap;
  if (places.overflow == 0) return places;
  places.scroll_view = only_body ? Rect{room.x, body_top, room.width, body_room} : room;
  places.body_clip = places.scroll_view;
  if (!only_body) places.other_clip = room;
  return places;
}

// Moves the items out and empties `from`; any clip they had is replaced.
void place_items(std::vector<Item>& from, std::vector<Item>& to, i32 down, const Rect& clip) {
  for (Item& item : from) {
    item.rect.y += down;
    item.clip = clip;
    to.push_back(std::move(item));
  }
  from.clear();
}

// An empty clip hides nothing. Without overlap the width or height comes out zero or negative,
// which callers must treat as nothing visible.
Rect visible_part(const Rect& rect, const Rect& clip) {
  if (clip.width <= 0 || clip.height <= 0) return rect;
  const i32 left = std::max(rect.x, clip.x), top = std::max(rect.y, clip.y);
  return {left, top, std::min(rect.x + rect.width, clip.x + clip.width) - left,
          std::min(rect.y + rect.height, clip.y + clip.height) - top};
}

// Zero inside. For a rectangle at 10, 10 of 20 by 20, the point 32, 33 lies 3 and 4 beside it, so
// 5 away.
f64 distance_to(const Rect& rect, Point point) {
  return std::hypot(static_cast<f64>(beside(point.x, rect.x, rect.width)),
                    static_cast<f64>(beside(point.y, rect.y, rect.height)));
}

}  // namespace zq::ui::game_files
