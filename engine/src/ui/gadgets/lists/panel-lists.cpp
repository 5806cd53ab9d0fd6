// List boxes of a panel: their lines, and how keys and pointer select one.
#include <algorithm>

#include "present/surface.h"
#include "ui/gadgets/gadget-state.h"
#include "ui/gadgets/lists/panel-scrolling.h"
#include "ui/gadgets/panel-focus.h"

namespace zq::ui::gui_input {
namespace {

namespace attrib = gui_layout::attrib;
namespace kinds = gui_layout::kinds;

constexpr i32 ticks_between_lines = 2;  // while the pointer drags past the edge
constexpr std::string_view heading = "&G";

// A list without text gives an empty view, so nth_line has no null pointer to read through.
std::string_view text_of(const GadgetRecord& list) {
  return list.list.text ? std::string_view{list.list.text, list.list.text_length} : std::string_view{};
}

// An item height of 0 means that the panel's font decides. The result is at least 1 because
// callers divide by it.
i32 pitch_of(const GadgetPanel& panel, const GadgetRecord& list) {
  return std::max(list.list.item_height ? list.list.item_height : panel_line_height(panel) + 1, 1);
}
// The last page reaches to the last line, however little of its height is missing.
bool line_visible(const GadgetPanel& panel, const GadgetRecord& list, i32 line) {
  const i32 top = list.list.top_line, rows = std::max((list.height - 2) / pitch_of(panel, list), 1);
  return line >= top && (line < top + rows || top >= list.list.last_top);
}
bool selection_visible(const GadgetPanel& panel, const GadgetRecord& list) {
  return line_visible(panel, list, list.list.selected);
}

void show_list(GadgetPanel& panel, i32 index) {
  draw_gadget(panel, GadgetDraw::list_box, index);
  sync_group_members(panel, index);
}

// Takes lines outside the list and holds them to its ends; an empty list gets 0. A heading leaves
// the selection where it was, so callers compare selected to learn whether it moved.
void select_line(GadgetRecord& list, i32 line) {
  line = std::clamp(line, 0, std::max(list.list.line_count - 1, 0));
  const bool header = (list.attribs & attrib::has_headings) && is_header_line(list, line);
  if (!header) list.list.selected = static_cast<i16>(line);
}

// Selects the same line again, since set_list_selection scrolls when that line is out of sight.
void scroll_to_selection(GadgetPanel& panel, i32 index) {
  const GadgetRecord& list = gadget_at(panel, index);
  if (list.list.line_count) set_list_selection(panel, gui_layout::gadget_name(list), list.list.selected);
}

struct ListArea {
  i32 left, top, right, bottom;  // where lines can be pointed at
  // The count of whole lines can be 0 in a very low list, which line_at allows for.
  i32 pitch, rows;
};
ListArea area_of(const GadgetPanel& panel, const GadgetRecord& list) {
  const i32 pitch = pitch_of(panel, list);
  const Rect32 box = gui_layout::panel_relative_rect(list);
  return {box.left, box.top + 2, box.right, box.bottom - 3, pitch, (list.height - 2) / pitch};
}

i32 line_at(const GadgetPanel& panel, const GadgetRecord& list, const ListArea& area) {
  i32 depth = panel.pointer_y - area.top;
  if (list.attribs & attrib::text_list) {
    return list.list.top_line + std::clamp(depth / area.pitch, 0, std::max(area.rows - 1, 0));
  }
  i32 line = list.list.top_line;
  for (depth -= 2; line < list.list.line_count - 1; ++line) {
    const i32 height = list_image_height(panel, list, line);
    if (depth < height || height <= 0) break;
    depth -= height;
  }
  return line;
}

bool double_click(GadgetPanel& panel, i32 index, const ListArea& area) {
  GadgetRecord& list = gadget_at(panel, index);
  // With headings the line is settled first, so that a double click on a heading activates
  // nothing. Other lists keep the selection they have.
  if (list.attribs & attrib::has_headings) {
    const i32 line = line_at(panel, list, area);
    if (is_header_line(list, line)) return false;
    select_line(list, line);
  }
  panel.activated = index;
  return true;
}

void drag_past_edge(GadgetPanel& panel, i32 index, bool up, i32 rows) {
  GadgetRecord& list = gadget_at(panel, index);
  const i32 clock = panel_clock(panel);
  const bool more = up ? list.list.top_line > 0 : list.list.top_line < list.list.last_top;
  if (!more) {
    if (!up || list.list.selected <= 0) return;
    select_line(list, 0);
    return show_list(panel, index);
  }
  if (clock < list.list.repeat_time) return;
  list.list.repeat_time = clock + ticks_between_lines;
  if (up) {
    select_line(list, std::min(list.list.top_line, list.list.selected) - 1);
    --list.list.top_line;
  } else {
    ++list.list.top_line;
    select_line(list, list.list.top_line + rows - 1);
  }
  show_list(panel, index);
}

void select_under_pointer(GadgetPanel& panel, i32 index, const ListArea& area) {
  GadgetRecord& list = gadget_at(panel, index);
  panel.owner->focus = index;
  const i32 before = list.list.selected, line = line_at(panel, list, area);
  select_line(list, line);
  if (list.attribs & attrib::text_list) {
    for (i32 i = 1; i <= last_gadget(panel); ++i) {
      GadgetRecord& other = gadget_at(panel, i);
      if (other.kind != kinds::list_box || other.group != list.group || i == index) continue;
      other.list.selected = static_cast<i16>(std::min<i32>(list.list.selected, std::max(other.list.line_count - 1, 0)));
    }
  }
  // A pointer held still on one line doesn't call the handler again. The group is brought into
  // step before the call, so the handler finds the other members up to date.
  if (list.list.selected != before) {
    show_list(panel, index);
    if (const auto on_select = list.list.on_select) on_select(panel, index);
  }
  if (list.attribs & attrib::click_activates) {
    panel.activated = index;
  } else {
    panel.dirty = true;
  }
}

// How many lines from the end fit into the list.
i32 first_of_last_page(const GadgetPanel& panel, const GadgetRecord& list) {
  // Walks back from the end and answers the index of the first line that still fits. With height
  // 100 and five images ending in heights 40, 50 and 30, the room falls to 70, then to 20, and the
  // answer is 3.
  i32 room = list.height, line = list.list.line_count;
  while (line > 0 && room >= list_image_height(panel, list, line - 1)) room -= list_image_height(panel, list, --line);
  return line;
}

}  // namespace

std::string_view nth_line(std::string_view text, i32 line) {
  // The length is given because the NUL would otherwise end the literal and be left out of the
  // search.
  constexpr std::string_view ends{"\n\0", 2};
  for (; line > 0; --line) {
    const std::size_t end = text.find_first_of(ends);
    if (end == text.npos) return {};
    // Text that ends with a new line has one more, empty line after it.
    text.remove_prefix(end + 1);
  }
  return text.substr(0, std::min(text.find_first_of(ends), text.size()));
}

bool is_header_line(const GadgetRecord& list, i32 line) {
  return (list.attribs & attrib::text_list) && nth_line(text_of(list), line).starts_with(heading);
}

void init_text_list(GadgetPanel& panel, std::string_view name, std::string_view text, i32 count, const u8* colours) {
  const i32 index = gui_layout::find_gadget(panel.owner->records, name);
  if (index < 0) return;
  GadgetRecord& list = gadget_at(panel, index);
  // Bits are only added here: a call without colours keeps those that were set before.
  list.attribs |= attrib::text_list | (colours ? attrib::has_colours : 0);
  list.list.text = text.data();
  list.list.text_length = text.size();
  list.list.line_count = static_cast<i16>(std::clamp<i32>(count, 0, INT16_MAX));
  if (colours) list.list.colours = colours;
  // Stored as the item height, so that drawing room, pointer and knob reckon with the same pitch.
  // It has to be known before last_top and the bar are worked out.
  const i32 pitch = std::max({i32{list.list.item_height}, panel_line_height(panel) + 1, 1});
  list.list.item_height = static_cast<i16>(pitch);
  list.list.selected = list.list.top_line = 0;
  // 12 lines at pitch 10 in a height of 50 give 7. A list whose lines all fit gets 0, which other
  // methods take as nothing to scroll.
  list.list.last_top = static_cast<i16>(std::max(list.list.line_count - list.height / pitch, 0));
  const i32 bar = gui_layout::find_group_member(panel.owner->records, index, kinds::scroll_bar);
  // Index 0 is the panel, so it stands for no scroll bar here.
  if (!list.active || !bar) return;
  set_gadget_active(panel, bar, list.list.line_count * pitch > list.height);
  update_scroll_knob_size(panel, bar);
}

// Not called by the engine.
void init_image_list(GadgetPanel& panel, std::string_view name, const Sprite* images, i32 count) {
  GadgetRecord* list = gui_layout::find_gadget_record(panel.owner->records, name);
  if (!list) return;
  list->attribs |= attrib::equal_images;
  list->list.images = images;
  list->list.line_count = static_cast<i16>(std::clamp<i32>(count, 0, INT16_MAX));
  list->list.selected = list->list.top_line = 0;
  // Comes after the images and the line count, which the walk from the end relies on.
  list->list.last_top = static_cast<i16>(first_of_last_page(panel, *list));
}

void reset_list_scroll(GadgetPanel& panel, i32 index) {
  GadgetRecord& list = gadget_at(panel, index);
  const i32 line = panel_line_height(panel) + 2;
  list.list.selected = list.list.top_line = 0;
  // Cuts the height down to whole lines: 50 with a line of 12 becomes 48.
  if (line > 0) list.height = static_cast<i16>(list.height / line * line);
  // A drag past the edge may then scroll at once.
  list.list.repeat_time = panel_clock(panel);
}

// Stores the line as given, without holding it to the list or passing over headings, so the caller
// has to pass a fitting one. The list scrolls only if the line is out of sight, and then puts it
// at the top or as near as last_top allows.
void set_list_selection(GadgetPanel& panel, std::string_view name, i32 line) {
  const i32 index = gui_layout::find_gadget(panel.owner->records, name);
  if (index < 0) return;
  GadgetRecord& list = gadget_at(panel, index);
  list.list.selected = static_cast<i16>(line);
  if (!selection_visible(panel, list)) {
    list.list.top_line = static_cast<i16>(list.list.last_top ? std::clamp<i32>(line, 0, list.list.last_top) : 0);
  }
  const i32 bar = gui_layout::find_group_member(panel.owner->records, index, kinds::scroll_bar);
  if (bar && list.list.last_top) {
    gui_layout::ScrollBarPart& knob = gadget_at(panel, bar).scroll_bar;
    knob.knob_pos = static_cast<i16>(list.list.top_line * knob.range / list.list.last_top);
  }
  panel.dirty = true;
}

void list_select_previous(GadgetPanel& panel, i32 index) {
  GadgetRecord& list = gadget_at(panel, index);
  // If the list was scrolled away from its selection, the first key press only brings that back
  // into view.
  if (!selection_visible(panel, list)) return scroll_to_selection(panel, index);
  if (list.list.selected <= 0) return;
  const i32 line = list.list.selected - 1;
  // Moves even if the line above turns out to be a heading, so a heading at the very top can come
  // into sight although the selection stays below it.
  list.list.top_line = static_cast<i16>(std::min<i32>(list.list.top_line, line));
  select_line(list, line);
  show_list(panel, index);
}

void list_select_next(GadgetPanel& panel, i32 index) {
  GadgetRecord& list = gadget_at(panel, index);
  if (!selection_visible(panel, list)) return scroll_to_selection(panel, index);
  const i32 line = list.list.selected + 1;
  if (line >= list.list.line_count) return;
  if (!line_visible(panel, list, line)) ++list.list.top_line;
  select_line(list, line);
  show_list(panel, index);
}

bool list_pointer(GadgetPanel& panel, i32 index) {
  const GadgetRecord& list = gadget_at(panel, index);
  // While an activation stands, further pointer messages are turned away until panel.activated is
  // -1 again.
  if (panel.activated != -1 || !list.list.line_count || (list.attribs & attrib::disabled)) return false;
  const ListArea area = area_of(panel, list);
  const i32 x = panel.pointer_x, y = panel.pointer_y;
  const bool beside = x < area.left || x > area.right, inside = !beside && y >= area.top && y <= area.bottom;
  if (inside && is_double_click(panel, left_button)) return double_click(panel, index, area);
  const bool left = is_button_message(panel, left_button), right = is_button_message(panel, right_button);
  if (inside && (left || right) && capture_gadget(panel, index)) set_last_message(panel, left ? 1 : 2);
  if (panel.captured != index) return false;
  // Only the capture ends here; the message that brings the release is still carried out below, so
  // the line under the pointer is selected.
  if (!panel.buttons_held) panel.captured = -1;
  // Above and below count even when the pointer is also beside the list. Beside it at the height
  // of its lines, nothing changes.
  if (y < area.top || y > area.bottom) {
    drag_past_edge(panel, index, y < area.top, area.rows);
  } else if (inside) {
    select_under_pointer(panel, index, area);
  }
  return panel.activated != -1;
}

}  // namespace zq::ui::gui_input
