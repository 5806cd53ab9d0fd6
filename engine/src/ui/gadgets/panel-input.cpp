/*
 * Runs one update of a panel: pointer and key come in, a pending redraw is done, and then the
 * active gadgets are served in order until one is activated. Keys are offered first to the focus,
 * the default gadgets and the arrows, and only what is left reaches the gadgets. An activation
 * travels as an index, with -1 for none, through panel.activated or the result of a gadget's
 * update, and is finished last, because that may close the panel.
 */
#include "ui/gadgets/panel-input.h"

#include <algorithm>
#include <array>

#include "ui/gadgets/gadget-state.h"
#include "ui/gadgets/lists/panel-scrolling.h"
#include "ui/gadgets/panel-cursor.h"
#include "ui/gadgets/panel-focus.h"
#include "ui/gadgets/typed-keys.h"

namespace zq::ui::gui_input {
namespace {

namespace attrib = gui_layout::attrib;
namespace kinds = gui_layout::kinds;

using typed_key::enter, typed_key::escape, typed_key::tab;
constexpr i32 first_unread = 226, last_unread = 235;  // keys that peeking doesn't see

bool held(GadgetPanel& panel, ControlKey key) {
  return panel.hooks.key_down && panel.hooks.key_down(panel.hooks.host, key);
}

i32 read_key(GadgetPanel& panel) {
  if (panel.owner->keys_from_queue) return take_key(panel);
  const i32 key = panel.hooks.peek_key ? panel.hooks.peek_key(panel.hooks.host) : 0;
  // A peeked key stays where it is until dispatch_key has handled it and takes it away.
  return key >= first_unread && key <= last_unread ? 0 : key;
}

void remember_key(GadgetOwner& owner, i32 key) {
  const auto letter = static_cast<char>(key);
  // The newest key stands at the end and the oldest drops out, with a to z stored as capitals.
  std::shift_left(owner.recent_keys.begin(), owner.recent_keys.end(), 1);
  owner.recent_keys.back() = letter >= 'a' && letter <= 'z' ? static_cast<char>(letter - 'a' + 'A') : letter;
}

// What is left of the key for the gadgets.
i32 offer_key(GadgetPanel& panel, i32 key) {
  GadgetOwner& owner = *panel.owner;
  // Without the queue or the keyboard flag the key goes to the gadgets as it is.
  if (!key || !owner.keys_from_queue || !panel.keyboard) return key;
  key = dispatch_key(panel, key);
  if (!key) return 0;
  remember_key(owner, key);
  if (owner.on_key) owner.on_key(panel);
  // A key that nothing handled cancels an earlier activation, before update_panel reads it.
  panel.activated = -1;
  return key;
}

// A label acts for the gadget that it names. -1 when that can't be operated now.
i32 follow_link(GadgetPanel& panel, i32 index) {
  const i32 target =
      gui_layout::find_gadget(panel.owner->records, gui_layout::field_text(gadget_at(panel, index).label.link));
  // A label whose link finds no gadget is activated itself.
  if (target < 0) return index;
  GadgetRecord& gadget = gadget_at(panel, target);
  if (!gadget.active) return -1;
  if (gadget.kind == kinds::button) {
    if (gadget.button.grayed & 1) return -1;
    step_button_stage(gadget);
    draw_gadget(panel, GadgetDraw::button, target);
  } else {
    if (gadget.kind == kinds::scroll_bar && gadget.scroll_bar.disabled) return -1;
    set_focus(panel, target);
  }
  return target;
}

void count_down(GadgetPanel& panel, i32 index) {
  GadgetRecord& gadget = gadget_at(panel, index);
  // Here colour is a countdown that rests at 0. A button loses 2 a tick, so 5 goes to 3, 1 and 0,
  // while an image loses 1 and is drawn anew.
  if (!gadget.colour) return;
  if (gadget.kind == kinds::button) {
    gadget.colour = std::max(gadget.colour - 2, 0);
  } else {
    --gadget.colour;
    draw_gadget(panel, GadgetDraw::image, index);
  }
  panel.owner->redraw = true;
}

// Answers the gadget that is activated, or -1.
i32 update_gadget(GadgetPanel& panel, i32 index, i32 key, bool counts) {
  switch (gadget_at(panel, index).kind) {
    case kinds::button: {
      const bool activated = button_pointer(panel, index, key);
      if (counts) count_down(panel, index);
      return activated ? index : -1;
    }
    case kinds::list_box:
      return list_pointer(panel, index) ? index : -1;
    case kinds::text_box:
      // With Alt held the box still gets the pointer, but no key.
      return text_box_pointer(panel, index, held(panel, ControlKey::alt) ? 0 : key) ? index : -1;
    case kinds::scroll_bar:
      scroll_bar_pointer(panel, index);
      return -1;
    case kinds::label:
      return label_pointer(panel, index, key) ? follow_link(panel, index) : -1;
    case kinds::hot_surface:
      return hot_surface_pointer(panel, index) ? index : -1;
    case kinds::image:
      if (counts) count_down(panel, index);
      return -1;
    case kinds::progress_bar:
      progress_tick(panel, index);
      return -1;
    default:
      return -1;
  }
}

void follow_pointer(GadgetPanel& panel) {
  const GadgetRecord& header = panel.owner->records[0];
  const Rect32 area = gui_layout::screen_rect(panel.owner->records, 0);
  // The hover test needs screen coordinates, so it comes before the move to the panel's own.
  // update_panel puts the screen position back after the gadgets are done.
  follow_hover_cursor(panel, base::geometry::rect_contains_point(&area, panel.pointer_x, panel.pointer_y));
  panel.pointer_x -= header.x;
  panel.pointer_y -= header.y;
}

void finish_activation(GadgetPanel& panel, i32 index) {
  set_focus(panel, index);
  panel.activated = index;
  if (panel.owner->on_activate) panel.owner->on_activate(panel);
  // The callback can keep the panel open by setting activated to -1.
  if (panel.activated != -1) close_top_panel(panel);
}

bool press_focused_button(GadgetPanel& panel, i32 index) {
  GadgetRecord& gadget = gadget_at(panel, index);
  // Refusing before any change leaves the button as it was, and activate_by_key then reports no
  // activation.
  if (gadget.button.grayed & 1) return false;
  if (gadget.attribs & attrib::radio) {
    gadget.button.status = 1;
    clear_group_status(panel, index);
    draw_gadget(panel, GadgetDraw::button, index);
  }
  if (gadget.button.stages) step_button_stage(gadget);
  return true;
}

bool activate_by_key(GadgetPanel& panel, i32 index) {
  // This rules out both -1, no focus, and 0, the panel itself.
  if (index < 1) return false;
  const GadgetRecord& gadget = gadget_at(panel, index);
  const bool takes_keys =
      gadget.kind == kinds::button || gadget.kind == kinds::list_box || gadget.kind == kinds::hot_surface;
  if (!gadget.active || !takes_keys) return false;
  if (gadget.kind == kinds::button && !press_focused_button(panel, index)) return false;
  panel.activated = index;
  return true;
}

// The gadget that the layout names for a key, if it can be pressed now.
i32 default_gadget(GadgetPanel& panel, const char (&name)[16]) {
  if (!name[0]) return -1;
  const i32 index = gui_layout::find_gadget(panel.owner->records, gui_layout::field_text(name));
  if (index < 0 || !gadget_at(panel, index).active) return -1;
  const GadgetRecord& gadget = gadget_at(panel, index);
  return gadget.kind == kinds::button && (gadget.button.grayed & 1) ? -1 : index;
}

bool press_enter(GadgetPanel& panel, i32 focus) {
  const i32 captured = panel.captured;
  // While a text box has the capture, Enter is left unhandled and so goes on to the gadgets.
  if (captured != -1 && gadget_at(panel, captured).kind == kinds::text_box) return false;
  const i32 index = default_gadget(panel, panel.owner->records[0].header.enter_default);
  if (index < 0) return activate_by_key(panel, focus);
  // A default of a kind that takes no keys, such as a label, is activated all the same.
  if (!activate_by_key(panel, index)) panel.activated = index;
  return true;
}

bool press_escape(GadgetPanel& panel) {
  // Unlike Enter, Escape doesn't fall back on the focused gadget.
  const i32 index = default_gadget(panel, panel.owner->records[0].header.escape_default);
  if (index >= 0) panel.activated = index;
  return index >= 0;
}

bool press_arrow(GadgetPanel& panel, i32 focus, ControlKey key) {
  const u8 kind = focus < 0 ? u8{kinds::panel_header} : gadget_at(panel, focus).kind;
  const bool sideways = key == ControlKey::left || key == ControlKey::right;
  // Left and right stay unhandled here, so that the text box gets them.
  if (sideways && kind == kinds::text_box) return false;
  if (sideways && kind == kinds::scroll_bar && gadget_at(panel, focus).height < gadget_at(panel, focus).width) {
    key == ControlKey::left ? step_scroll_back(panel, focus) : step_scroll_forward(panel, focus);
  } else if (!sideways && kind == kinds::list_box) {
    key == ControlKey::up ? list_select_previous(panel, focus) : list_select_next(panel, focus);
    const auto on_select = gadget_at(panel, focus).list.on_select;
    // The callback runs after each such key, even at the end of the list where the selection
    // stays.
    if (on_select) on_select(panel, focus);
  } else {
    // The direction is there, because press_key lets only arrow keys through to this function.
    focus_nearest(panel, *navigation_direction(key));
    panel.dirty = true;
  }
  return true;
}

bool press_key(GadgetPanel& panel, i32 key) {
  const i32 focus = panel.owner->focus;
  // A focus outside the panel's records counts as none.
  const i32 focused = focus >= 0 && focus <= last_gadget(panel) ? focus : -1;
  switch (key) {
    case tab:
      focus_nearest(panel, held(panel, ControlKey::shift) ? FocusDirection::previous : FocusDirection::next);
      return panel.dirty = true;
    case static_cast<i32>(ControlKey::space):
      return activate_by_key(panel, focused);
    case enter:
      return press_enter(panel, focused);
    case escape:
      return press_escape(panel);
    default:
      return navigation_direction(ControlKey{key}) && press_arrow(panel, focused, ControlKey{key});
  }
}

}  // namespace

bool update_panel(GadgetPanel& panel) {
  if (!panel.owner) return false;
  const i32 clock = panel_clock(panel);
  panel.elapsed = clock - std::exchange(panel.clock_last, clock);
  tick_cursor_and_read_pointer(panel);
  const i32 key = offer_key(panel, read_key(panel));
  i32 result = panel.activated;
  // The flag is cleared before drawing, so a redraw that is asked for meanwhile is kept for the
  // next update.
  if (std::exchange(panel.dirty, false) && panel.hooks.draw_panel) {
    panel.hooks.draw_panel(panel.hooks.host, panel, panel.owner->flags | panel_flag::redraw);
  }
  const PanelPlace pointer{panel.pointer_x, panel.pointer_y};
  follow_pointer(panel);
  const i32 hovered = std::exchange(panel.hovered, -1);
  // Several updates within one tick count down only once.
  const bool counts = clock > panel.counter_clock;
  if (counts) panel.counter_clock = clock;
  for (i32 i = 1; i <= last_gadget(panel); ++i) {
    const GadgetRecord& gadget = gadget_at(panel, i);
    if (gadget.active) {
      // Where gadgets overlap, the later one that is reached counts as hovered.
      if (pointer_inside(panel, gadget)) panel.hovered = i;
      if (const i32 activated = update_gadget(panel, i, key, counts); activated != -1) result = activated;
    }
    if (result != -1) break;
  }
  // Without this the header's offset could be taken off twice: at header x 100 a pointer at 130
  // becomes 30, and then -70 if no new position comes.
  panel.pointer_x = pointer.x;
  panel.pointer_y = pointer.y;
  panel.message = 0;  // a press counts once
  if (panel.hovered != hovered) update_help_text(panel);
  if (panel.owner->on_update) panel.owner->on_update();
  if (result != -1) finish_activation(panel, result);
  return true;
}

i32 dispatch_key(GadgetPanel& panel, i32 key) {
  if (!panel.owner) return key;
  // Starting from -1 shows whether this key activated something; if not, the earlier activation is
  // put back.
  const i32 before = std::exchange(panel.activated, -1);
  const bool handled = press_key(panel, key);
  if (panel.activated == -1) {
    panel.activated = before;
  } else {
    panel.dirty = true;
  }
  // A key from the queue was taken when it was read, but a peeked one would come again at the next
  // update.
  if (handled && !panel.owner->keys_from_queue) take_key(panel);
  return handled ? 0 : key;
}

std::optional<FocusDirection> navigation_direction(ControlKey key) {
  switch (key) {
    case ControlKey::left:
      // Left and right walk the same order as Shift+Tab and Tab.
      return FocusDirection::previous;
    case ControlKey::up:
      return FocusDirection::up;
    case ControlKey::right:
      return FocusDirection::next;
    case ControlKey::down:
      return FocusDirection::down;
    default:
      return std::nullopt;
  }
}

}  // namespace zq::ui::gui_input
