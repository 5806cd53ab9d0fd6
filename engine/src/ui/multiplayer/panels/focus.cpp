// Where keys lead on a panel, and what has the frame that a player with a gamepad goes by.
#include <algorithm>

#include "ui/multiplayer/panels/panel.h"

namespace zq::ui::frontend_multiplayer {
namespace {

// The right and bottom edges belong to the control: x 10 with width 5 gives 10 to 14.
Rect32 place_of(const Control& control) {
  return {control.x, control.y, control.x + control.width - 1, control.y + control.height - 1};
}

bool takes_focus(const Panel& panel, i32 index) {
  const Control& control = panel.controls[static_cast<std::size_t>(index)];
  if (!control.active || control.grayed) return false;
  switch (control.kind) {
    case ControlType::button:
    case ControlType::text_box:
      return true;
    case ControlType::list: {  // of several columns the first
      const i32 other = panel_group_member(panel, index, ControlType::list);
      return control.name != "OUTPUT" && (other < 0 || other >= index);
    }
    case ControlType::scroll_bar:
      // Only scroll bars that lie flat, or are square, can be reached; upright ones are passed
      // over.
      return control.width >= control.height;
    case ControlType::surface:
      return control.hot;
    default:
      return false;
  }
}

}  // namespace

void panel_move_focus(Panel& panel, gui_input::FocusDirection direction) {
  // Every control gets a stop, even one that cannot take the focus, so that a stop's index is also
  // the control's index.
  std::vector<gui_input::FocusStop> stops(1);  // the panel itself
  for (i32 index = 1; const Control* control = panel_at(panel, index); ++index)
    stops.push_back({place_of(*control), takes_focus(panel, index), control->kind == ControlType::list});
  // A negative focus starts from the panel itself, and a result of 0 or less leaves the focus
  // where it was.
  const i32 focus = gui_input::nearest_focus(stops, std::max(panel.focus, 0), direction);
  if (focus > 0) panel.focus = focus;
}

bool panel_text_marked(const Panel& panel) {
  if (panel.focus < 1 || panel.focus >= std::ssize(panel.controls)) return false;
  const Control& box = panel.controls[static_cast<std::size_t>(panel.focus)];
  if (box.kind != ControlType::text_box || box.text.empty()) return false;
  // A box is marked either expressly or because nothing has been written in it yet; chat lines are
  // left out of the second case.
  return panel.focus == panel.marked || (panel.focus != panel.written && !is_chat_line(box));
}

std::optional<Rect32> panel_focus_place(const Panel& panel) {
  // The range is tested first, because takes_focus indexes the controls without a check.
  if (panel.focus < 1 || panel.focus >= std::ssize(panel.controls) || !takes_focus(panel, panel.focus)) return {};
  const Control& focus = panel.controls[static_cast<std::size_t>(panel.focus)];
  Rect32 place = place_of(focus);
  // For a list in a group the frame stretches right to the furthest active column: edges at 100
  // and 180 give 180. Group 0 means no group.
  for (const Control& column : panel.controls) {
    if (focus.kind == ControlType::list && column.kind == ControlType::list && column.active && focus.group &&
        column.group == focus.group)
      place.right = std::max(place.right, place_of(column).right);
  }
  const i32 around = focus.kind == ControlType::button ? 3 : 4;  // neither its own letters are cut nor its neighbour's
  // A button spanning 10 to 14 is framed from 7 to 17.
  return Rect32{place.left - around, place.top - around, place.right + around, place.bottom + around};
}

}  // namespace zq::ui::frontend_multiplayer
