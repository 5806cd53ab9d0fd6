// What the pointer does to a button, a label or a hot surface, and which keys do the same.
#include "base/ascii.h"
#include "ui/gadgets/gadget-state.h"
#include "ui/gadgets/lists/panel-scrolling.h"
#include "ui/gadgets/panel-input.h"

namespace zq::ui::gui_input {
namespace {

namespace attrib = gui_layout::attrib;
namespace kinds = gui_layout::kinds;

// Counted in changes of the clock reading, not in elapsed ticks: repeat_held_arrow lowers the
// countdown by one per change, however far the clock has moved.
constexpr i32 ticks_before_repeat = 15;

bool press_message(const GadgetPanel& panel) {
  return is_button_message(panel, left_button) || is_button_message(panel, right_button);
}
i32 pressing_button(const GadgetPanel& panel) { return is_button_message(panel, left_button) ? 1 : 2; }

// While the player types, keys are letters unless Alt is held.
bool keys_are_typed(const GadgetPanel& panel) {
  const i32 holder = panel.captured;
  const bool typing = holder != -1 && panel.owner->records[static_cast<std::size_t>(holder)].kind == kinds::text_box;
  // Without a `key_down` hook Alt counts as not held, so quick keys rest for as long as a text box
  // is captured.
  return typing && !(panel.hooks.key_down && panel.hooks.key_down(panel.hooks.host, ControlKey::alt));
}

// Key 0 means no key and quick key 0 means the gadget has none. Codes above 127 are refused before
// the comparison, since the cast to char would turn them into other characters. The key leaves the
// queue only on a match, so that other gadgets can still get it otherwise.
bool takes_quick_key(GadgetPanel& panel, u8 quick_key, i32 key) {
  if (!key || !quick_key || !panel.quick_keys || keys_are_typed(panel)) return false;
  if (key > 127 || base::lower(static_cast<char>(key)) != base::lower(static_cast<char>(quick_key))) return false;
  if (panel.hooks.take_key) panel.hooks.take_key(panel.hooks.host);
  return true;
}

// Does at once what a click does in two steps. A toggle flips, while a radio button is only ever
// switched on; other kinds keep their status. Every accepted key counts as an activation, even for
// a radio button that was already on.
bool press_quick_key(GadgetPanel& panel, i32 index, i32 key) {
  GadgetRecord& gadget = gadget_at(panel, index);
  if (!takes_quick_key(panel, gadget.button.quick_key, key)) return false;
  if (gadget.attribs & attrib::toggle) {
    gadget.button.status = !gadget.button.status;
    draw_gadget(panel, GadgetDraw::button, index);
  } else if ((gadget.attribs & attrib::radio) && !gadget.button.status) {
    gadget.button.status = 1;
    draw_gadget(panel, GadgetDraw::button, index);
  }
  clear_group_status(panel, index);
  return true;
}

void show_status(GadgetPanel& panel, i32 index, i32 status) {
  i16 shown = gadget_at(panel, index).button.status;
  // Called on every update while a button is held, so an unchanged status must not cause a new
  // drawing.
  if (shown == status) return;
  gadget_at(panel, index).button.status = static_cast<i16>(status);
  draw_gadget(panel, GadgetDraw::button, index);
}

// Lets go of the pointer with the button as it is now, the only one of its group.
bool release_activated(GadgetPanel& panel, i32 index, i32 status) {
  panel.captured = -1;
  gadget_at(panel, index).button.status = static_cast<i16>(status);
  clear_group_status(panel, index);
  draw_gadget(panel, GadgetDraw::button, index);
  return true;
}
bool release_unchanged(GadgetPanel& panel, i32 index) {
  panel.captured = -1;
  // Undoes what was shown during the hold, using the status button_pointer stored at the press.
  show_status(panel, index, panel.press_status);
  return false;
}

// Acts while the mouse button is still down, so a radio button answers to the press and not to the
// release.
bool hold_radio(GadgetPanel& panel, i32 index, bool inside) {
  if (!panel.buttons_held) return false;
  return inside ? release_activated(panel, index, 1) : release_unchanged(panel, index);
}

// While held, the picture only follows the pointer: 1 inside, 0 outside. The result comes from
// `press_status`, because the shown status has been overwritten. A toggle that was 1 becomes 0
// when released inside and goes back to 1 when released outside.
bool hold_toggle(GadgetPanel& panel, i32 index, bool inside) {
  if (panel.buttons_held) {
    show_status(panel, index, inside);
    return false;
  }
  return inside ? release_activated(panel, index, !panel.press_status) : release_unchanged(panel, index);
}

bool hold_release_toggle(GadgetPanel& panel, i32 index, bool inside) {
  if (panel.buttons_held) return false;
  if (!inside) {
    panel.captured = -1;
    return false;
  }
  const i32 status = gadget_at(panel, index).button.status;
  // Only 0 and 1 are swapped; another status, say 2, stays as it is, but the button is activated
  // all the same.
  return release_activated(panel, index, status == 1 ? 0 : status == 0 ? 1 : status);
}

bool hold_art_cycle(GadgetPanel& panel, i32 index, bool inside) {
  // The step happens on the left press itself. After a press of the right button the capture just
  // waits for the release.
  if (!inside || !is_button_message(panel, left_button)) {
    if (!panel.buttons_held) panel.captured = -1;
    return false;
  }
  const GadgetRecord& gadget = gadget_at(panel, index);
  i32 status = gadget.button.status;
  if (gadget.button.art && panel.hooks.art_frame_count) {
    const i32 frames = panel.hooks.art_frame_count(panel.hooks.host, gadget.button.art);
    // With three frames the status runs 0, 1, 2 and back to 0. Without art or the hook it stays,
    // and the click still activates.
    status = status < frames - 1 ? status + 1 : 0;
  }
  return release_activated(panel, index, status);
}

void step_linked_scroll_bar(GadgetPanel& panel, i32 index) {
  const GadgetRecord& arrow = gadget_at(panel, index);
  if (!(arrow.attribs & attrib::arrows)) return;
  const i32 bar = gui_layout::find_group_member(panel.owner->records, index, kinds::scroll_bar);
  // Index 0 is the layout's header, so it can stand for a group without a scroll bar.
  if (!bar) return;
  if (arrow.attribs & attrib::back_arrow) {
    step_scroll_back(panel, bar);
  } else {
    step_scroll_forward(panel, bar);
  }
}

void repeat_held_arrow(GadgetPanel& panel, i32 index) {
  const i32 clock = panel_clock(panel);
  // Several updates may fall into one tick; only the first of them counts, or the speed would
  // depend on the update rate.
  if (std::exchange(panel.repeat_clock, clock) == clock) return;
  if (panel.repeat_countdown > 0) {
    --panel.repeat_countdown;
    return;
  }
  draw_gadget(panel, GadgetDraw::button, index);
  step_linked_scroll_bar(panel, index);
}

bool hold_plain(GadgetPanel& panel, i32 index, bool inside) {
  GadgetRecord& gadget = gadget_at(panel, index);
  if (panel.buttons_held) {
    if (gadget.button.status) {
      // `inside` isn't asked here: a repeating button goes on while it is held, even with the
      // pointer off it.
      if (gadget.attribs & attrib::repeats) {
        repeat_held_arrow(panel, index);
      } else if (!inside) {
        show_status(panel, index, 0);
      }
    } else if (inside) {
      // The first held update steps the scroll bar at once and starts the countdown. The next 15
      // clock changes only count down, and from the 16th on each one steps.
      panel.repeat_countdown = ticks_before_repeat;
      panel.repeat_clock = panel_clock(panel);
      show_status(panel, index, 1);
      step_linked_scroll_bar(panel, index);
    }
    return false;
  }
  panel.captured = -1;
  gadget.button.status = 0;
  clear_group_status(panel, index);
  // An arrow has already done its work while held, so its release is no activation.
  const bool activated = inside && !(gadget.attribs & attrib::arrows);
  // Before the drawing, so that the button appears in its new stage.
  if (activated && gadget.button.stages) step_button_stage(gadget);
  draw_gadget(panel, GadgetDraw::button, index);
  return activated;
}

// The press and the release of what has no state of its own. True when it was clicked.
bool click(GadgetPanel& panel, i32 index, bool inside) {
  // A press that capture_gadget refuses is ignored, so a gadget that holds the pointer isn't
  // disturbed by others under it.
  if (inside && press_message(panel) && capture_gadget(panel, index)) set_last_message(panel, pressing_button(panel));
  if (panel.captured != index || panel.buttons_held) return false;
  panel.captured = -1;
  // Letting go outside ends the capture without a click.
  return inside;
}

}  // namespace

bool button_pointer(GadgetPanel& panel, i32 index, i32 key) {
  GadgetRecord& gadget = gadget_at(panel, index);
  if (gadget.button.grayed & 1) return false;
  const bool inside = pointer_inside(panel, gadget);
  if (inside) {
    panel.hovered = index;
    if (press_message(panel)) {
      // Frees the pointer first, so that capture_gadget can't refuse: a press on a button takes
      // over from whatever held it.
      panel.captured = -1;
      capture_gadget(panel, index);
      set_last_message(panel, pressing_button(panel));
      // The hold functions change the status during the hold and need this value to flip or
      // restore it.
      panel.press_status = gadget.button.status;
    }
  }
  if (panel.captured != index) return press_quick_key(panel, index, key);
  // The first matching bit decides, so a button with both `radio` and `toggle` is handled as a
  // radio button by the pointer.
  if (gadget.attribs & attrib::radio) return hold_radio(panel, index, inside);
  if (gadget.attribs & attrib::toggle) return hold_toggle(panel, index, inside);
  if (gadget.attribs & attrib::release_toggle) return hold_release_toggle(panel, index, inside);
  if (gadget.attribs & attrib::art_cycle) return hold_art_cycle(panel, index, inside);
  return hold_plain(panel, index, inside);
}

bool label_pointer(GadgetPanel& panel, i32 index, i32 key) {
  const GadgetRecord& gadget = gadget_at(panel, index);
  if ((gadget.attribs & attrib::ignores_pointer) && !gadget.label.quick_key) return false;
  // A click comes first; the key then stays in the queue, because takes_quick_key isn't reached.
  return click(panel, index, pointer_inside(panel, gadget)) || takes_quick_key(panel, gadget.label.quick_key, key);
}

bool hot_surface_pointer(GadgetPanel& panel, i32 index) {
  const GadgetRecord& gadget = gadget_at(panel, index);
  // Runs on every call, also for a surface that isn't hot and can't be clicked.
  if (const auto on_update = gadget.hot_surface.on_update) on_update(panel, index);
  return (gadget.hot_surface.hot & 1) && click(panel, index, pointer_inside(panel, gadget));
}

}  // namespace zq::ui::gui_input
