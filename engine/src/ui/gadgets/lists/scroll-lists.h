// Scroll lists: which rows of a list show, which one is selected, and the scroll bar that goes with it.
#pragma once

#include <optional>

#include "ui/gadgets/lists/scroll-bars.h"

namespace zq::ui::gui_input {

inline constexpr i32 least_knob = 10;  // pixels

// Wherever a function asks for it, `line` is the height of a line of the list's font.
struct ScrollList {
  i16 y = 0, height = 0;
  i16 pitch = 0;  // from row to row; 0 follows the font
  i16 count = 0;
  i16 top = 0;  // the first visible row
  i16 selected = 0;
  i16 last_top = 0;
  u8 group = 0;
  bool active = false;
};

ScrollList scroll_list_from_gadget(const gui_layout::Gadget& gadget);
i32 scroll_list_pitch(const ScrollList& list, i32 line);  // at least 1
i32 scroll_list_page_rows(const ScrollList& list, i32 line);
void scroll_list_trim(ScrollList& list, i32 line);  // to whole rows
void scroll_list_fill(ScrollList& list, i64 count, i32 line);

// `bar` may be null.
void scroll_list_select(ScrollList& list, ScrollBar* bar, i32 line, i32 row);
bool scroll_list_step(ScrollList& list, ScrollBar* bar, i32 line, bool forward);  // has the selection moved?
std::optional<i32> scroll_list_row_at(const ScrollList& list, i32 line, i32 y);

// Gives the knob the size of what is visible. Answers how many rows that is.
i32 scroll_bar_fit_list(ScrollBar& bar, const ScrollList& list, i32 line);
void scroll_list_follow_bar(ScrollList& list, const ScrollBar& bar);
void scroll_bar_follow_list(ScrollBar& bar, const ScrollList& list);

}  // namespace zq::ui::gui_input
