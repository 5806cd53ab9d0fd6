/*
 * Changes the status, stage, quick key and conditions of gadgets by writing their records, and
 * carries some changes over to gadgets with the same group number. Functions that take a name get
 * the index from `find`, which answers -1 when the panel has no owner or no gadget has the name.
 * Those that take an index expect an open layout, and a button where they write button fields.
 * Buttons that come up are drawn at once and set the owner's `redraw`, where other setters use
 * `panel.dirty`.
 */
#include "ui/gadgets/gadget-state.h"

#include <algorithm>

#include "ui/gadgets/panel-focus.h"

namespace zq::ui::gui_input {
namespace {

namespace attrib = gui_layout::attrib;
namespace kinds = gui_layout::kinds;

i32 find(GadgetPanel& panel, std::string_view name) {
  return panel.owner ? gui_layout::find_gadget(panel.owner->records, name) : -1;
}

// Only buttons that are down are touched, so nothing is drawn for those already up. `itself` tells
// whether the button at `index` comes up too.
void clear_statuses(GadgetPanel& panel, i32 index, bool itself) {
  const u8 group = gadget_at(panel, index).group;
  for (i32 i = 1; i <= last_gadget(panel); ++i) {
    GadgetRecord& gadget = gadget_at(panel, i);
    if (gadget.kind != kinds::button || gadget.group != group || !gadget.button.status) continue;
    if (i == index && !itself) continue;
    gadget.button.status = 0;
    draw_gadget(panel, GadgetDraw::button, i);
    panel.owner->redraw = true;
  }
}

// Runs `change` on the buttons of a group without drawing them or marking the panel. Group 0 is
// taken like any other number.
template <class Change>
void change_group_buttons(GadgetPanel& panel, u8 group, Change change) {
  for (i32 i = 1; i <= last_gadget(panel); ++i) {
    GadgetRecord& gadget = gadget_at(panel, i);
    if (gadget.kind == kinds::button && gadget.group == group) change(gadget);
  }
}

// All buttons of the bar's group follow, not just the arrows as in `set_gadget_disabled`.
void activate_scroll_bar(GadgetPanel& panel, GadgetRecord& bar, bool active) {
  bar.active = active;
  change_group_buttons(panel, bar.group, [active](GadgetRecord& button) { button.active = active; });
}

}  // namespace

void clear_group_status(GadgetPanel& panel, i32 index) {
  // Number 0 means no group here; without this test, pressing a lone button would bring up all
  // others that have no group.
  if (gadget_at(panel, index).group) clear_statuses(panel, index, false);
}
// Not called by the engine.
void clear_group_status_marking(GadgetPanel& panel, i32 index) {
  clear_statuses(panel, index, true);
  panel.dirty = true;
}

// Not called by the engine.
i32 gadget_status(GadgetPanel& panel, i32 index) { return gadget_at(panel, index).button.status; }

void set_status(GadgetPanel& panel, i32 index, i16 value) {
  // `status` shares its bytes with fields of other kinds, such as the `max_chars` of a text box,
  // so `index` must be a button's. The rest of the group comes up for any value, also for 0.
  gadget_at(panel, index).button.status = value;
  clear_group_status(panel, index);
  panel.dirty = true;
}
// Not called by the engine.
void set_status_by_name(GadgetPanel& panel, std::string_view name, i16 value) {
  const i32 index = find(panel, name);
  if (index < 0) return;
  gadget_at(panel, index).button.status = value;
  if (value) clear_group_status(panel, index);
  panel.dirty = true;
}

i32 button_stage(GadgetPanel& panel, i32 index) {
  // The test for a negative index comes first, so a failed search by name ends in -1 without
  // touching a record.
  return index >= 0 && gadget_at(panel, index).kind == kinds::button ? gadget_at(panel, index).button.stage : -1;
}
// Not called by the engine.
i32 button_stage_by_name(GadgetPanel& panel, std::string_view name) { return button_stage(panel, find(panel, name)); }

bool set_button_stage(GadgetPanel& panel, i32 index, u8 stage) {
  if (index < 0 || gadget_at(panel, index).kind != kinds::button) return false;
  gadget_at(panel, index).button.stage = stage;
  return panel.dirty = true;
}
// Not called by the engine.
bool set_button_stage_by_name(GadgetPanel& panel, std::string_view name, u8 stage) {
  return set_button_stage(panel, find(panel, name), stage);
}
void step_button_stage(GadgetRecord& button) {
  // Worked out as an i32, so stage 255 gives 256 and not 0. Three stages go 0, 1, 2, 0; with no
  // stages or one the result is 0.
  const i32 next = button.button.stage + 1;
  button.button.stage = static_cast<u8>(next < button.button.stages ? next : 0);
}

// Not called by the engine.
void set_grayed(GadgetPanel& panel, i32 index, bool grayed) {
  gadget_at(panel, index).button.grayed = grayed;
  panel.dirty = true;
}
// Not called by the engine.
void set_grayed_by_name(GadgetPanel& panel, std::string_view name, bool grayed) {
  if (const i32 index = find(panel, name); index >= 0) gadget_at(panel, index).button.grayed = grayed;
}

// The condition lies in a different place for each kind: buttons have `grayed`, lists a bit of
// `attribs`, the others a field of their own part. Kinds not listed are left as they are.
void set_gadget_disabled(GadgetPanel& panel, i32 index, bool disabled) {
  if (index < 0) return;
  GadgetRecord& gadget = gadget_at(panel, index);
  switch (gadget.kind) {
    case kinds::button:
      gadget.button.grayed = disabled;
      break;
    case kinds::list_box:
      // The bit is taken out first and then set if wanted, so the other attributes survive and a
      // repeated call changes nothing.
      gadget.attribs = (gadget.attribs & ~attrib::disabled) | (disabled ? attrib::disabled : 0);
      break;
    case kinds::scroll_bar:
      gadget.scroll_bar.disabled = disabled;
      // Only the group's arrow buttons follow; other buttons with that number keep their state.
      change_group_buttons(panel, gadget.group, [disabled](GadgetRecord& button) {
        if (button.attribs & attrib::arrows) button.button.grayed = disabled;
      });
      break;
    case kinds::label:
      gadget.label.disabled = disabled;
      break;
    case kinds::image:
      gadget.image.disabled = disabled;
      break;
    default:
      break;
  }
}
// Not called by the engine.
void set_gadget_disabled_by_name(GadgetPanel& panel, std::string_view name, bool disabled) {
  set_gadget_disabled(panel, find(panel, name), disabled);
}

void set_gadget_active(GadgetPanel& panel, i32 index, bool active) {
  GadgetRecord& gadget = gadget_at(panel, index);
  gadget.active = active;
  if (gadget.kind == kinds::scroll_bar) activate_scroll_bar(panel, gadget, active);
  // A list that goes takes its bar and the bar's buttons along, but one that comes back doesn't
  // bring them: the caller must activate the bar itself if it's wanted.
  if (gadget.kind == kinds::list_box && !active) {
    const i32 bar = gui_layout::find_group_member(panel.owner->records, index, kinds::scroll_bar);
    // 0 stands for no scroll bar, since record 0 is the header.
    if (bar) activate_scroll_bar(panel, gadget_at(panel, bar), false);
  }
  // Comes after `active` is cleared, so this gadget is already inactive when the focus looks for
  // another.
  if (!active && panel.owner->focus == index) focus_nearest(panel, FocusDirection::next);
  panel.dirty = true;
}
void set_gadget_active_by_name(GadgetPanel& panel, std::string_view name, bool active) {
  if (const i32 index = find(panel, name); index >= 0) set_gadget_active(panel, index, active);
}
// Not called by the engine.
i32 gadget_active_by_name(GadgetPanel& panel, std::string_view name) {
  const i32 index = find(panel, name);
  // -1 tells a missing gadget from an inactive one, which gives 0.
  return index < 0 ? -1 : gadget_at(panel, index).active;
}

// Not called by the engine.
void rename_gadget(GadgetPanel& panel, std::string_view name, std::string_view new_name) {
  // The new name isn't compared with those of other gadgets; of two alike, a search finds the one
  // with the lower index.
  if (const i32 index = find(panel, name); index >= 0) gui_layout::set_gadget_name(gadget_at(panel, index), new_name);
}
// Not called by the engine.
void set_gadget_color_by_name(GadgetPanel& panel, std::string_view name, i32 colour) {
  if (const i32 index = find(panel, name); index >= 0) gadget_at(panel, index).colour = colour;
  panel.dirty = true;
}
// Not called by the engine.
void set_quick_key_by_name(GadgetPanel& panel, std::string_view name, u8 key) {
  // This is the button's field; a label keeps its key at another position.
  if (const i32 index = find(panel, name); index >= 0) gadget_at(panel, index).button.quick_key = key;
  panel.dirty = true;
}

}  // namespace zq::ui::gui_input
