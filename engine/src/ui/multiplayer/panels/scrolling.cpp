// The lists and scroll bars of a multiplayer panel, those of one group kept in step.
#include <algorithm>

#include "ui/gadgets/lists/scroll-lists.h"
#include "ui/multiplayer/panels/panel.h"

namespace zq::ui::frontend_multiplayer {
namespace {

using gui_input::ScrollBar, gui_input::ScrollList;

// A snapshot for the gadget code, which knows nothing of Control. The count is held in 16 bits, so
// 40000 lines are counted as 32767.
ScrollList list_of(const Control& c) {
  const i16 count = static_cast<i16>(std::min<std::size_t>(c.items.size(), INT16_MAX));
  return {c.y, c.height, c.row_pitch, count, c.top_row, c.selected_row, c.last_top_row, c.group, c.active};
}

// Lets `change` work on a snapshot and copies back the five fields it may alter. The count isn't
// among them: it comes from `items`, so lines have to be changed there first.
template <class Change>
void change_list(Control& control, Change change) {
  ScrollList list = list_of(control);
  change(list);
  control.height = list.height;
  control.row_pitch = list.pitch;
  control.top_row = list.top;
  control.selected_row = list.selected;
  control.last_top_row = list.last_top;
}

Control* list_at(Panel& panel, i32 index) {
  Control* control = panel_at(panel, index);
  return control && control->kind == ControlType::list ? control : nullptr;
}

Control* bar_control(Panel& panel, i32 list) {
  return panel_at(panel, panel_group_member(panel, list, ControlType::scroll_bar));
}

// Goes through slider_bar(), so the bar handed out already has the control's present active and
// grayed state. Null when the list has no bar in its group.
ScrollBar* bar_of(Panel& panel, i32 list) {
  Control* bar = bar_control(panel, list);
  return bar ? &slider_bar(*bar) : nullptr;
}

// Gadgets that were given no group have nothing to do with each other.
bool grouped(const Control& a, const Control& b) { return &a != &b && a.group != 0 && a.group == b.group; }

}  // namespace

// Finds the first other control of that kind in the same group, or -1. Control 0 is left out on
// both sides: it is neither accepted as `index` nor searched. Callers pass the -1 on to
// panel_at(), so that has to give null for it.
i32 panel_group_member(const Panel& panel, i32 index, ControlType kind) {
  if (index < 1 || index >= std::ssize(panel.controls)) return -1;
  for (std::size_t i = 1; i < panel.controls.size(); ++i) {
    const Control& other = panel.controls[i];
    if (other.kind == kind && grouped(other, panel.controls[static_cast<std::size_t>(index)]))
      return static_cast<i32>(i);
  }
  return -1;
}

void panel_bind_lists(Panel& panel) {
  for (Control& control : panel.controls) {
    if (control.kind == ControlType::list)
      change_list(control, [&](ScrollList& list) { scroll_list_trim(list, panel.row_pitch); });
  }
}

// Has to run before the lists are filled: a bar that shares a group with a list is switched off
// here, and panel_fill_list() switches it on again once there is something to scroll. Bars without
// a list keep their state.
void panel_bind_sliders(Panel& panel, const gui_input::ScrollArtFrames& art) {
  for (i32 index = 1; Control* control = panel_at(panel, index); ++index) {
    if (control->kind != ControlType::scroll_bar) continue;
    bind_scroll_bar(control->scroll_bar, art);
    const gui_input::ScrollArea& track = control->scroll_bar.track;
    control->x = track.x, control->y = track.y, control->width = track.width, control->height = track.height;
    if (panel_group_member(panel, index, ControlType::list) >= 0) control->active = false;
  }
  panel.redraw = true;
}

void panel_fill_list(Panel& panel, std::string_view name, std::vector<std::string> lines) {
  const i32 index = panel_find(panel, name);
  Control* control = list_at(panel, index);
  if (!control) return;
  control->items = std::move(lines);
  // The new lines are already in the control at this point, so the snapshot's count agrees with
  // the number passed here.
  change_list(*control, [&](ScrollList& list) { scroll_list_fill(list, std::ssize(control->items), panel.row_pitch); });
  panel.redraw = true;
  Control* bar = bar_control(panel, index);
  if (!bar || !control->active) return;
  // With a last top row of 0 the list has no other position to scroll to, so its bar stays off.
  bar->active = control->last_top_row > 0;
  bar->scroll_bar.knob_pos = 0;
  // The bar's own active flag is copied from the control inside slider_bar(), so this has to
  // follow the assignment to `bar->active`.
  if (bar->active) scroll_bar_fit_list(slider_bar(*bar), list_of(*control), panel.row_pitch);
}

// Selects by number rather than by mouse. The gadget code may shift the list to do so, therefore
// the rest of the group is brought into line afterwards.
void panel_select_list_row(Panel& panel, std::string_view name, i32 row) {
  const i32 index = panel_find(panel, name);
  Control* control = list_at(panel, index);
  if (!control) return;
  change_list(*control,
              [&](ScrollList& list) { scroll_list_select(list, bar_of(panel, index), panel.row_pitch, row); });
  panel_sync_group(panel, index);
}

bool panel_step_list(Panel& panel, i32 index, bool down) {
  Control* control = list_at(panel, index);
  if (!control) return false;
  bool moved = false;
  change_list(*control,
              [&](ScrollList& list) { moved = scroll_list_step(list, bar_of(panel, index), panel.row_pitch, down); });
  panel_sync_group(panel, index);
  return moved;
}

// Tells a press on the row already selected from one on another row. Only selections and the focus
// change; the top rows stay, so the group needs no panel_sync_group().
ListPress panel_press_list(Panel& panel, i32 index, i32 y) {
  Control* control = list_at(panel, index);
  const auto row = control ? scroll_list_row_at(list_of(*control), panel.row_pitch, y) : std::nullopt;
  if (!row) return ListPress::missed;
  // Compared before the loop, which overwrites the selection of this very list too.
  const bool same = *row == control->selected_row;
  for (Control& other : panel.controls) {
    if (other.kind != ControlType::list || (&other != control && !grouped(other, *control))) continue;
    // A shorter list of the group takes its last line instead: row 7 in a list of five lines
    // becomes 4, and an empty list gets -1.
    other.selected_row = static_cast<i16>(std::min<i32>(*row, list_of(other).count - 1));
  }
  panel.focus = index;
  panel.redraw = true;
  return same ? ListPress::same_row : ListPress::other_row;
}

bool panel_scroll_list(Panel& panel, i32 index, i32 rows) {
  Control* control = list_at(panel, index);
  if (!control) return false;
  // From top row 3, five rows down with a last top row of 6 ends at 6. The inner max keeps the
  // upper bound from falling below 0, which clamp doesn't allow.
  const i16 top =
      static_cast<i16>(std::clamp<i32>(control->top_row + rows, 0, std::max<i32>(control->last_top_row, 0)));
  // At either end nothing moves, and the group is neither synced nor redrawn.
  if (std::exchange(control->top_row, top) == top) return false;
  panel_sync_group(panel, index);
  return true;
}

// The control at `index` leads and the others of its group follow. A list leads bars and lists, a
// bar leads lists only. Calling it with the follower's index would undo the change just made.
void panel_sync_group(Panel& panel, i32 index) {
  const Control* leader = panel_at(panel, index);
  if (!leader) return;
  for (Control& other : panel.controls) {
    if (!grouped(other, *leader)) continue;
    if (other.kind == ControlType::scroll_bar && leader->kind == ControlType::list) {
      scroll_bar_follow_list(other.scroll_bar, list_of(*leader));
    } else if (other.kind == ControlType::list && leader->kind == ControlType::scroll_bar) {
      change_list(other, [&](ScrollList& list) { scroll_list_follow_bar(list, leader->scroll_bar); });
    } else if (other.kind == ControlType::list && leader->kind == ControlType::list) {
      other.selected_row = leader->selected_row;
      other.top_row = leader->top_row;
    }
  }
  panel.redraw = true;
}

// A ScrollBar has flags of its own, which are refreshed from the control on each access. Code that
// switches a control on or off therefore needn't touch its bar, but should fetch the bar through
// here.
ScrollBar& slider_bar(Control& control) {
  control.scroll_bar.active = control.active;
  control.scroll_bar.disabled = control.grayed;
  return control.scroll_bar;
}

// Answers the index of the bar that took the press, or -1. A press on anything else ends an
// earlier hold but still records where the pointer is.
i32 slider_press(Panel& panel, gui_input::ScrollHold& hold, i32 index, i32 x, i32 y, u32 tick) {
  Control* control = panel_at(panel, index);
  if (control && control->kind == ControlType::scroll_bar)
    return scroll_press(slider_bar(*control), hold, index, x, y, tick) ? index : -1;
  scroll_let_go(hold);
  scroll_move(hold, x, y);
  return -1;
}

i32 slider_release(Panel& panel, gui_input::ScrollHold& hold, i32 x, i32 y) {
  // Taken before the release, which may clear the holder.
  const i32 index = hold.holder;
  if (Control* control = panel_at(panel, index)) return scroll_release(slider_bar(*control), hold, x, y) ? index : -1;
  scroll_let_go(hold);
  return -1;
}

// For a bar whose button is kept down. When the holder is no control of this panel, the hold is
// dropped, so it can't act on a later one.
i32 slider_hold_tick(Panel& panel, gui_input::ScrollHold& hold, u32 tick) {
  const i32 index = hold.holder;
  if (Control* control = panel_at(panel, index)) return scroll_hold_tick(slider_bar(*control), hold, tick) ? index : -1;
  scroll_let_go(hold);
  return -1;
}

}  // namespace zq::ui::frontend_multiplayer
