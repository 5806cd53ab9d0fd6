/*
 * Moves the knobs of a panel's scroll bars and keeps the members of a group in step in both
 * directions. A moved knob is drawn, then sync_group_members turns its position into the top line
 * of the group's lists; a moved list goes through the same function, which turns its top line into
 * a knob position. The followers write the other records directly and don't call
 * sync_group_members again, so a change can't bounce back and forth.
 */
#include "ui/gadgets/lists/panel-scrolling.h"

#include <algorithm>

#include "present/surface.h"
#include "ui/gadgets/gadget-state.h"
#include "ui/gadgets/lists/scroll-lists.h"

namespace zq::ui::gui_input {
namespace {

namespace attrib = gui_layout::attrib;
namespace kinds = gui_layout::kinds;

// Holds the position to 0 up to range - 1, so callers may ask for one step too many. Without a
// real move nothing is drawn and the group isn't touched.
void move_knob(GadgetPanel& panel, i32 index, i32 position) {
  GadgetRecord& bar = gadget_at(panel, index);
  const i32 held = std::clamp(position, 0, std::max(bar.scroll_bar.range - 1, 0));
  const bool moved = held != bar.scroll_bar.knob_pos;
  if (!moved) return;
  bar.scroll_bar.knob_pos = static_cast<i16>(held);
  panel.dirty = panel.owner->redraw = true;
  draw_gadget(panel, GadgetDraw::scroll_bar, index);
  sync_group_members(panel, index);
}

void tell_scrolled(GadgetPanel& panel, i32 index) {
  const GadgetRecord& bar = gadget_at(panel, index);
  if (const auto on_scroll = bar.scroll_bar.on_scroll) on_scroll(panel, bar.scroll_bar.handler_value);
}

// With 20 lines at pitch 10, a list height of 102 and a bar height of 103, 10 rows show: the knob
// becomes 100 * 10 / 20 = 50, unless least_knob is larger, and 50 positions remain. When all lines
// fit, range 0 pins the knob.
void size_knob_to_text(GadgetPanel& panel, GadgetRecord& bar, const GadgetRecord& list) {
  const i32 lines = list.list.line_count;
  const i32 pitch = std::max<i32>(list.list.item_height, panel_line_height(panel) + 1);
  const i32 rows = (list.height - 2) / std::max(pitch, 1);
  const i32 knob = lines > 0 ? std::max((bar.height - 3) * rows / lines, least_knob) : least_knob;
  bar.scroll_bar.knob_size = static_cast<i16>(knob);
  bar.scroll_bar.range = static_cast<i16>(rows < lines ? bar.height - knob - 3 : 0);
}

void size_knob_to_images(GadgetPanel& panel, GadgetRecord& bar, const GadgetRecord& list) {
  const i32 line = list_image_height(panel, list, 0), lines = list.list.line_count;
  // Both are divisors below; without them the knob keeps its old size.
  if (line <= 0 || lines <= 0) return;
  // Measured images go by height, others by whole rows. With list height 100, bar height 90 and 10
  // images of height 30, the first way gives 9,000 / 300 = 30 and the second 3 * 90 / 10 = 27.
  const i32 knob = list.attribs & attrib::measured_images ? list.height * bar.height / (line * lines)
                                                          : list.height / line * bar.height / lines;
  const i32 length = bar.attribs & attrib::horizontal ? bar.width : bar.height;
  bar.scroll_bar.knob_size = static_cast<i16>(knob);
  bar.scroll_bar.range = static_cast<i16>(length - knob);
}

// --- Members of a group ---

void follow_list(GadgetPanel& panel, i32 member, const GadgetRecord& source) {
  GadgetRecord& gadget = gadget_at(panel, member);
  const gui_layout::ListPart& list = source.list;
  // The text box shows the selected line alone, and only if the list asks for it.
  if (gadget.kind == kinds::text_box && (source.attribs & attrib::fills_text_box)) {
    const std::string_view text = list.text ? std::string_view{list.text, list.text_length} : std::string_view{};
    set_text_box_text(panel, member, nth_line(text, list.selected));
    draw_gadget(panel, GadgetDraw::text_box, member);
  } else if (gadget.kind == kinds::list_box) {
    gadget.list.top_line = list.top_line;
    gadget.list.selected = list.selected;
    draw_gadget(panel, GadgetDraw::list_box, member);
  } else if (gadget.kind == kinds::scroll_bar && list.line_count >= 2) {
    const i32 knob = list.last_top ? gadget.scroll_bar.range * list.top_line / list.last_top : 0;
    if (knob == gadget.scroll_bar.knob_pos) return;
    gadget.scroll_bar.knob_pos = static_cast<i16>(knob);
    draw_gadget(panel, GadgetDraw::scroll_bar, member);
  }
}

void follow_bar(GadgetPanel& panel, i32 member, const GadgetRecord& source) {
  GadgetRecord& gadget = gadget_at(panel, member);
  if (gadget.kind != kinds::list_box) return;
  // A list without a fixed item height keeps its top line and is merely drawn again.
  if (gadget.list.item_height) {
    const i32 range = source.scroll_bar.range;
    const i32 lead = gadget.attribs & attrib::measured_images ? range / (gadget.list.last_top + 1) : 0;
    const i32 hidden = gadget.list.line_count - gadget.height / gadget.list.item_height;
    const i32 top = range > 1 ? (lead + source.scroll_bar.knob_pos) * hidden / (range - 1) : 0;
    gadget.list.top_line = static_cast<i16>(std::clamp<i32>(top, 0, std::max<i32>(gadget.list.last_top, 0)));
  }
  draw_gadget(panel, GadgetDraw::list_box, member);
}

}  // namespace

// A fixed item height goes before the hook. The answer is 0 when there is no hook or no image, so
// callers test it before they divide.
i32 list_image_height(const GadgetPanel& panel, const GadgetRecord& list, i32 line) {
  if (list.list.item_height) return list.list.item_height;
  const Sprite* image = panel.hooks.list_image ? panel.hooks.list_image(panel.hooks.host, list, line) : nullptr;
  return image ? image->height : 0;
}

// The handler is told even if the knob already stood at its end, whereas scroll_bar_pointer tells
// it only of a real move.
void step_scroll_back(GadgetPanel& panel, i32 index) {
  move_knob(panel, index, gadget_at(panel, index).scroll_bar.knob_pos - 1);
  tell_scrolled(panel, index);
}
void step_scroll_forward(GadgetPanel& panel, i32 index) {
  move_knob(panel, index, gadget_at(panel, index).scroll_bar.knob_pos + 1);
  tell_scrolled(panel, index);
}

void update_scroll_knob_size(GadgetPanel& panel, i32 index) {
  GadgetRecord& bar = gadget_at(panel, index);
  const i32 list = gui_layout::find_group_member(panel.owner->records, index, kinds::list_box);
  if (list) {
    const GadgetRecord& source = gadget_at(panel, list);
    if (source.attribs & attrib::text_list) size_knob_to_text(panel, bar, source);
    if (source.attribs & (attrib::measured_images | attrib::equal_images)) size_knob_to_images(panel, bar, source);
  }
  draw_gadget(panel, GadgetDraw::scroll_bar, index);
}

void scroll_bar_pointer(GadgetPanel& panel, i32 index) {
  const GadgetRecord& bar = gadget_at(panel, index);
  if ((bar.attribs & attrib::display_only) || bar.scroll_bar.disabled) return;
  Rect32 track, knob;
  gui_layout::scroll_bar_rects(bar, track, knob);
  const auto inside = [&](const Rect32& rect) {
    return base::geometry::rect_contains_point(&rect, panel.pointer_x, panel.pointer_y);
  };
  const bool sideways = bar.attribs & attrib::horizontal;
  const i32 at = sideways ? panel.pointer_x : panel.pointer_y;

  // The first press only takes the capture and notes where the knob and the pointer stood;
  // movement starts with the next call. capture_gadget is asked last, after the other tests have
  // passed.
  if (panel.captured != index) {
    const bool left = is_button_message(panel, left_button), right = is_button_message(panel, right_button);
    if (panel.knob_drag || !(left || right) || !inside(track) || !capture_gadget(panel, index)) return;
    set_last_message(panel, left ? 1 : 2);
    panel.knob_drag = inside(knob);
    panel.drag_x = panel.pointer_x;
    panel.drag_y = panel.pointer_y;
    panel.drag_knob = bar.scroll_bar.knob_pos;
    return;
  }
  const i32 before = bar.scroll_bar.knob_pos;
  if (panel.buttons_held && panel.knob_drag) {
    // Reckoned from the press and not from the last call, so going past an end adds up no error:
    // knob 20 pressed at 100 stands at 50 when the pointer is at 130.
    move_knob(panel, index, panel.drag_knob + at - (sideways ? panel.drag_x : panel.drag_y));
  } else if (!panel.knob_drag) {
    const i32 start = sideways ? knob.left : knob.top, end = sideways ? knob.right : knob.bottom;
    // Beside the knob it goes one position per call towards the pointer and rests once it gets
    // there.
    move_knob(panel, index, before + (at < start ? -1 : at > end ? 1 : 0));
  }
  // Let go after the move, so the release still counts with its own pointer position.
  if (!panel.buttons_held) {
    panel.captured = -1;
    panel.knob_drag = false;
  }
  // bar refers to the live record, so this sees what move_knob wrote.
  if (bar.scroll_bar.knob_pos != before) tell_scrolled(panel, index);
}

void sync_group_members(GadgetPanel& panel, i32 index) {
  const GadgetRecord& source = gadget_at(panel, index);
  for (i32 i = 1; i <= last_gadget(panel); ++i) {
    if (i == index || gadget_at(panel, i).group != source.group) continue;
    if (source.kind == kinds::list_box) follow_list(panel, i, source);
    if (source.kind == kinds::scroll_bar) follow_bar(panel, i, source);
  }
}

}  // namespace zq::ui::gui_input
