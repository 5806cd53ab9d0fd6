/*
 * Turns wheel movement into whole lines and scrolls the first active list that has hidden rows,
 * together with the scroll bar of its group.
 */
#include "ui/gadgets/lists/wheel.h"

#include <algorithm>
#include <cmath>

namespace zq::ui::gui_input {

i32 lines_turned(f32& rest, f32 turn) {
  constexpr f32 lines_a_notch = 3;
  rest += turn * lines_a_notch;
  const f32 lines = std::trunc(rest);
  // The fraction waits for the next turn: from a rest of 0, a turn of 0.5 makes 1.5 lines, answers
  // -1 and keeps 0.5.
  rest -= lines;
  return -trunc_i32(lines);
}

void scroll_first_list(GadgetPanel& panel, i32 lines) {
  for (i32 i = 1; i <= last_gadget(panel); ++i) {
    GadgetRecord& list = gadget_at(panel, i);
    if (list.kind != gui_layout::kinds::list_box || !list.active || list.list.last_top <= 0) continue;
    list.list.top_line = static_cast<i16>(std::clamp<i32>(list.list.top_line + lines, 0, list.list.last_top));
    // Index 0 is the panel's own record, so it can stand for no bar.
    if (const i32 bar = gui_layout::find_group_member(panel.owner->records, i, gui_layout::kinds::scroll_bar)) {
      gui_layout::ScrollBarPart& knob = gadget_at(panel, bar).scroll_bar;
      knob.knob_pos = static_cast<i16>(list.list.top_line * knob.range / list.list.last_top);
    }
    panel.dirty = panel.owner->redraw = true;
    return;
  }
}

}  // namespace zq::ui::gui_input
