/*
 * Moves the keyboard focus between gadgets and prepares a text box for typing when it gets there.
 * The focus is an index into the owner's records, with -1 for none. Moving by direction first
 * reduces each record to a rectangle and a yes or no, then lets nearest_focus choose among them.
 */
#include "ui/gadgets/panel-focus.h"

#include "ui/gadgets/gadget-panel.h"
#include "ui/gadgets/gadget-state.h"

namespace zq::ui::gui_input {
namespace {

namespace kinds = gui_layout::kinds;

constexpr i32 focused_text_colour = 30;

FocusStop stop_of(const GadgetRecord& gadget) {
  // The rectangle includes its last pixel: x 10 and width 20 give 10 to 29.
  FocusStop stop{{gadget.x, gadget.y, gadget.x + gadget.width - 1, gadget.y + gadget.height - 1},
                 gadget.active && !(gadget.attribs & gui_layout::attrib::no_focus)};
  switch (gadget.kind) {
    case kinds::button:
      stop.takes_focus &= !(gadget.button.grayed & 1);
      break;
    case kinds::list_box:
      stop.takes_focus &= !(gadget.attribs & gui_layout::attrib::disabled);
      break;
    case kinds::scroll_bar:
      // Upright bars are left out, as only the sideways arrows work a focused bar.
      stop.takes_focus &= !gadget.scroll_bar.disabled && gadget.width >= gadget.height;
      break;
    case kinds::text_box:
    case kinds::hot_surface:
      break;
    default:
      stop.takes_focus = false;
  }
  return stop;
}

}  // namespace

void set_focus(GadgetPanel& panel, i32 index) {
  // Letting go first means that a text box which gets the focus here also gets the capture.
  panel.captured = -1;
  panel.owner->focus = index;
  if (index >= 0 && gadget_at(panel, index).kind == kinds::text_box) focus_text_box(panel, index);
}

void focus_gadget_by_name(GadgetPanel& panel, std::string_view name) {
  const i32 index = gui_layout::find_gadget(panel.owner->records, name);
  if (index < 0) return;
  panel.activated = -1;
  panel.owner->focus = index;
  if (gadget_at(panel, index).kind == kinds::text_box) focus_text_box(panel, index);
}

void focus_text_box(GadgetPanel& panel, i32 index) {
  apply_gadget_font(panel, index);
  GadgetRecord& box = gadget_at(panel, index);
  // A text box takes the capture from nobody or from another text box; a gadget of another kind
  // keeps it, though the focus still moves.
  if (panel.captured == -1 || panel.captured == index || gadget_at(panel, panel.captured).kind == kinds::text_box) {
    panel.captured = index;
  }
  panel.owner->focus = index;
  // Text over the limit is dropped whole, not cut, and the caret then stands at 0.
  if (static_cast<i32>(gadget_text(box).size()) > box.text_box.max_chars) {
    gui_layout::copy_record_cstring(box, gui_layout::text_position, "");
  }
  panel.caret = static_cast<i32>(gadget_text(box).size());
  draw_gadget(panel, GadgetDraw::text_box, index);
  if (panel.hooks.text_focus) panel.hooks.text_focus(panel.hooks.host);
}

void mark_text_box_focus(GadgetPanel& panel, i32 index) {
  panel.dirty = true;
  // Clearing all text boxes first leaves at most one in the focus colour.
  for (i32 i = 1; i <= last_gadget(panel); ++i) {
    if (gadget_at(panel, i).kind == kinds::text_box) gadget_at(panel, i).colour = 0;
  }
  GadgetRecord& gadget = gadget_at(panel, index);
  if (gadget.kind == kinds::text_box) {
    gadget.colour = focused_text_colour;
  } else if (gadget.kind != kinds::list_box && gadget.kind != kinds::label) {
    draw_gadget(panel, GadgetDraw::focus_outline, index);
  }
}

void focus_nearest(GadgetPanel& panel, FocusDirection direction) {
  if (panel.owner->focus == -1) return;
  std::array<FocusStop, gui_layout::most_gadgets> stops;
  const auto count = static_cast<std::size_t>(last_gadget(panel) + 1);
  // Record 0, the panel itself, is copied along so that stops and records share their indices.
  for (std::size_t i = 0; i < count; ++i) stops[i] = stop_of(panel.owner->records[i]);
  set_focus(panel, nearest_focus(std::span{stops}.first(count), panel.owner->focus, direction));
}

}  // namespace zq::ui::gui_input
