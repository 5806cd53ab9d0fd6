/*
 * Turns a left click in a match into a selection, an order, a building site or a move of the
 * camera. click_map first brings the pointer's state up to date, then tries the radar, the
 * shortcut for double clicks and at last the armed command. Unit and ground orders read the unit
 * under the pointer from that shared state, so they rely on this order. What a click does at a
 * unit or on the ground is decided by click_action, from the armed command and the cursor picked
 * for that spot.
 */
#include "app/match/view/pointer/left-click.h"

#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/placing/build-tool.h"
#include "app/match/placing/click-snap.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/map-orders.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/selection/selection-orders.h"
#include "app/match/view/selection/selection-shortcuts.h"
#include "sim/match-runtime/combat/targeting.h"
#include "view/pointer.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace input = sim::gameplay_input;

using input::ClickAction;

// Picks the cursor anew instead of using the one last shown, so the action fits the pointer's
// present state.
ClickAction click_action(Runtime& runtime) {
  const input::OrderCursor cursor = pick_match_cursor(runtime);
  return input::click_action(*runtime.view, input::pointer_command(*runtime.view), cursor);
}

void deselect(Runtime& runtime) {
  clear_local_selection(runtime);
  apply_match_hud_for_selection(runtime);
}

// What the click means at the unit under the pointer, by the cursor that shows there. False when it means nothing.
bool issue_pointer_unit_orders(Runtime& runtime, f32 x, f32 y, i32 clicks, bool queued) {
  const u16 unit = pointer_state(runtime).cursor_unit;
  if (unit == 0) return false;
  switch (click_action(runtime)) {
    case ClickAction::nothing:
      return false;
    case ClickAction::deselect:
      deselect(runtime);
      return true;
    case ClickAction::select:
      select_match_unit(runtime, x, y, clicks);
      return true;
    case ClickAction::order:
      break;
  }
  // Only an order gets here. The unit is the target, and the place goes along even if no ground
  // was found under the pointer.
  carry_out(runtime, input::pointer_command(*runtime.view), unit, match_world_point(runtime, x, y), queued);
  return true;
}

// Off the ground nothing happens. Of the actions only deselecting and ordering count here, since
// there is no unit to select.
void issue_pointer_ground_orders(Runtime& runtime, f32 x, f32 y, bool queued) {
  const auto ground = match_world_point(runtime, x, y);
  if (!ground) return;
  const ClickAction action = click_action(runtime);
  if (action == ClickAction::deselect) return deselect(runtime);
  if (action == ClickAction::order) carry_out(runtime, input::pointer_command(*runtime.view), 0, ground, queued);
}

// Unlike other ground orders, a click that would mean deselecting is ignored here, so the
// selection is kept.
void issue_pointer_ground_blast(Runtime& runtime, f32 x, f32 y, bool queued) {
  const auto ground = match_world_point(runtime, x, y);
  if (ground && click_action(runtime) == ClickAction::order) carry_out(runtime, OrderCommand::blast, 0, ground, queued);
}

// With Control held: at whatever is there, friend or ground.
bool issue_force_attack(Runtime& runtime, f32 x, f32 y) {
  const PointerState& pointer = pointer_state(runtime);
  const std::vector<u16> selected = selected_local_ids(runtime);
  if (pointer.primary_unit == 0 || selected.empty()) return false;
  auto& match = *runtime.match;
  const auto ground = match_world_point(runtime, x, y);
  const bool queued = queueing(runtime);
  // Pointing at the primary unit itself counts as pointing at the ground beneath it, so it is not
  // told to attack itself.
  if (pointer.cursor_unit != 0 && pointer.cursor_unit != pointer.primary_unit) {
    for (const u16 unit : selected) {
      // All selected units attack a unit, and its owner is not looked at. The ground point is
      // passed along only if there is one.
      issue_attack_command(match, unit, pointer.cursor_unit, queued, ground ? &*ground : nullptr);
    }
    runtime.state.status_text = "Force attack";
    return true;
  }
  if (!ground) return false;
  // On the ground only the primary unit fires, not the whole selection.
  issue_attack_ground(match, pointer.primary_unit, *ground, queued);
  runtime.state.status_text = "Force attack ground";
  return true;
}

// Commands that take a unit or a place alike.
void aim(Runtime& runtime, OrderCommand command, f32 x, f32 y, bool queued) {
  // If the forced attack finds nothing to do, the click goes on as the armed command.
  if ((runtime.view->key_state & held_control) && issue_force_attack(runtime, x, y)) return;
  const u16 unit = pointer_state(runtime).cursor_unit;
  auto ground = match_world_point(runtime, x, y);
  // A reference into the shared command state. It is set before the orders are issued and cleared
  // right after, so it holds only for this one call.
  bool& snapped = command_state(runtime).snapped_point;
  if (command == OrderCommand::reclaim && unit == 0 && ground) {
    if (const auto near = snapped_reclaim_point(runtime, *ground)) {
      ground = near;
      snapped = true;
    }
  }
  // No result and an empty text are treated alike: nothing was ordered, and the command stays
  // armed for another try.
  std::string text = issue_selection_orders(runtime, command, unit, ground, queued).value_or("");
  snapped = false;
  if (!text.empty()) {
    finish_issued_command(runtime);
    runtime.state.status_text = std::move(text);
  } else if (command == OrderCommand::reclaim) {
    runtime.state.status_text = "Nothing to reclaim.";
  }
}

void click_unarmed(Runtime& runtime, f32 x, f32 y, i32 clicks, bool queued) {
  if (runtime.view->key_state & held_control) {
    // With Control held, the click selects only when no forced attack was possible, for example
    // with nothing selected.
    if (!issue_force_attack(runtime, x, y)) select_match_unit(runtime, x, y, clicks);
  } else if (!issue_pointer_unit_orders(runtime, x, y, clicks, queued) && pointer_state(runtime).cursor_unit == 0) {
    // Reached only with no unit under the pointer. A unit for which the click means nothing uses
    // the click up, so no order goes to the ground below it.
    issue_pointer_ground_orders(runtime, x, y, queued);
  }
}

void click_map(Runtime& runtime, f32 x, f32 y, i32 clicks) {
  // Has to come first: the unit under the pointer, which the steps below read, must belong to this
  // click's position.
  update_match_pointer(runtime, x, y);
  if (radar_contains(runtime, x, y)) {
    // A click on the radar ends here either way; the camera moves only if no order was given.
    if (!issue_radar_orders(runtime, x, y)) pan_camera_from_radar(runtime, x, y);
    return;
  }
  if (!battlefield_contains(runtime, x, y) || selection_shortcut_double_click(runtime, x, y, clicks)) return;
  const bool queued = queueing(runtime);
  switch (const OrderCommand armed = armed_command(runtime)) {
    case OrderCommand::click:
      return click_unarmed(runtime, x, y, clicks, queued);
    case OrderCommand::build_site:
      // The build tool is asked first; the building is placed directly only if the tool doesn't
      // take the click.
      if (!build_tool_click(runtime, x, y)) place_pending_build(runtime, x, y);
      return;
    case OrderCommand::move:
      // A unit that takes the click ends it. Otherwise the move goes to the ground, even with a
      // unit under the pointer.
      if (issue_pointer_unit_orders(runtime, x, y, clicks, queued)) return;
      [[fallthrough]];
    case OrderCommand::patrol:
      if (const auto ground = match_world_point(runtime, x, y)) carry_out(runtime, armed, 0, ground, queued);
      return;
    case OrderCommand::blast:
      // Without a unit the blast goes to the ground. With one it is handled like repair and
      // defend, which need a unit and do nothing on bare ground.
      if (pointer_state(runtime).cursor_unit == 0) return issue_pointer_ground_blast(runtime, x, y, queued);
      [[fallthrough]];
    case OrderCommand::repair:
    case OrderCommand::defend:
      issue_pointer_unit_orders(runtime, x, y, clicks, queued);
      return;
    default:
      return aim(runtime, armed, x, y, queued);
  }
}

}  // namespace

void handle_match_left_click(Runtime& runtime, f32 x, f32 y, i32 clicks) {
  if (runtime.match) click_map(runtime, x, y, clicks);
}

}  // namespace zq::app
