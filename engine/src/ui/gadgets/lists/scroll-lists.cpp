/*
 * Keeps a list's first visible row, its selected row and the knob of its scroll bar in agreement.
 * Filling a list sets its row count, pitch and last_top, and selecting, stepping and moving the
 * knob rely on these. After that either the list places the knob or the knob places the list, by
 * proportion in whole numbers.
 */
#include "ui/gadgets/lists/scroll-lists.h"

#include <algorithm>

namespace zq::ui::gui_input {
namespace {

constexpr i32 most_rows = 32'767;

i32 rows_shown(const ScrollList& list, i32 line) {
  return std::max((list.height - 2) / scroll_list_pitch(list, line), 1);
}
// The last page reaches to the last row, however little of its height is missing.
bool visible(const ScrollList& list, i32 line, i32 row) {
  return row >= list.top && (row < list.top + rows_shown(list, line) || list.top >= list.last_top);
}

}  // namespace

ScrollList scroll_list_from_gadget(const gui_layout::Gadget& gadget) {
  const auto* fields = std::get_if<gui_layout::ListBoxFields>(&gadget.fields);
  ScrollList list;
  list.y = gadget.common.ypos;
  list.height = gadget.common.height;
  list.pitch = fields ? fields->itemheight : i16{0};
  list.group = gadget.common.assoc;
  list.active = gadget.common.active;
  return list;
}

i32 scroll_list_pitch(const ScrollList& list, i32 line) { return std::max<i32>(list.pitch ? list.pitch : line + 1, 1); }

i32 scroll_list_page_rows(const ScrollList& list, i32 line) { return (list.height - 2) / std::max(line + 1, 1); }

void scroll_list_trim(ScrollList& list, i32 line) {
  if (!list.active) return;
  list.top = list.selected = 0;
  // Whole rows are line + 2 high here: with a line of 12, a height of 100 becomes 7 * 14 = 98.
  if (line > 0) list.height = static_cast<i16>(list.height / (line + 2) * (line + 2));
}

void scroll_list_fill(ScrollList& list, i64 count, i32 line) {
  list.count = static_cast<i16>(std::clamp<i64>(count, 0, most_rows));
  list.pitch = static_cast<i16>(std::max<i32>({list.pitch, line + 1, 1}));
  list.top = list.selected = 0;
  // An empty list gets -1 and one that fits gets 0. With 20 rows, a height of 100 and a pitch of
  // 10, last_top is 10.
  list.last_top = list.count ? static_cast<i16>(std::max(list.count - list.height / list.pitch, 0)) : i16{-1};
}

void scroll_list_select(ScrollList& list, ScrollBar* bar, i32 line, i32 row) {
  list.selected = static_cast<i16>(row);
  if (visible(list, line, row)) return;
  list.top = static_cast<i16>(std::clamp<i32>(row, 0, std::max<i32>(list.last_top, 0)));
  if (bar && list.last_top > 0) bar->knob_pos = static_cast<i16>(list.top * bar->range / list.last_top);
}

bool scroll_list_step(ScrollList& list, ScrollBar* bar, i32 line, bool forward) {
  if (!list.count) return false;
  if (!visible(list, line, list.selected)) {
    // A selection that was scrolled out of view is only brought back, and the step itself waits
    // for the next call.
    scroll_list_select(list, bar, line, list.selected);
    return false;
  }
  if (forward) {
    if (list.selected + 1 >= list.count) return false;
    if (!visible(list, line, ++list.selected)) ++list.top;
  } else {
    if (!list.selected) return false;
    if (list.selected == list.top) --list.top;
    --list.selected;
  }
  return true;
}

std::optional<i32> scroll_list_row_at(const ScrollList& list, i32 line, i32 y) {
  if (!list.count || y < list.y + 2 || y > list.y + list.height - 4) return std::nullopt;
  const i32 pitch = scroll_list_pitch(list, line), rows = std::max(list.height / pitch, 1);
  // With top 3, pitch 10 and a point 45 below list.y, this gives 3 + 43 / 10 = row 7. A point
  // under the last row picks the last row.
  const i32 row = list.top + std::min(rows - 1, (y - list.y - 2) / pitch);
  return std::clamp(row, 0, list.count - 1);
}

i32 scroll_bar_fit_list(ScrollBar& bar, const ScrollList& list, i32 line) {
  const i32 rows = (list.height - 2) / std::max<i32>({list.pitch, line + 1, 1});
  // The knob takes the visible share of the track: 5 of 20 rows on a track of 103 give 100 * 5 /
  // 20 = 25, which leaves a range of 75.
  const i32 knob = list.count ? (bar.track.height - 3) * rows / list.count : 0;
  bar.knob_size = static_cast<i16>(std::max(knob, least_knob));
  bar.range = rows < list.count ? static_cast<i16>(bar.track.height - bar.knob_size - 3) : i16{0};
  return rows;
}

void scroll_list_follow_bar(ScrollList& list, const ScrollBar& bar) {
  // A pitch of 0 means that the list was not filled, and the next line divides by it.
  if (!list.pitch) return;
  const i32 hidden = list.count - list.height / list.pitch;
  list.top = bar.range < 2 ? i16{0} : static_cast<i16>(std::max(bar.knob_pos * hidden / (bar.range - 1), 0));
}

void scroll_bar_follow_list(ScrollBar& bar, const ScrollList& list) {
  if (list.count < 2) return;
  bar.knob_pos = list.last_top ? static_cast<i16>(bar.range * list.top / list.last_top) : i16{0};
}

}  // namespace zq::ui::gui_input
