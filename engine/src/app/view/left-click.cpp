// A left click in a match: selects, or carries out the armed command at what lies under the pointer.
#include <utility>

#include "app/hud/build-pages.h"
#include "app/hud/build-tool.h"
#include "app/runtime/match-clock.h"
#include "app/runtime/runtime.h"
#include "app/view/armed-commands.h"
#include "app/view/click-snap.h"
#include "app/view/match-pointer-state.h"
#include "app/view/radar.h"
#include "app/view/selected-units.h"
#include "app/view/selection-orders.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace input = sim::gameplay_input;

// The result of input::click_action is cast to this type, so the order of the values must match
// the numbers it returns.
enum class ClickAction : u8 { nothing, select, deselect, order };

// An empty answer keeps the old status text, but the command is disarmed either way unless Shift
// is held. The armed click on the battlefield differs: there an empty answer leaves the command
// armed.
void issue(Runtime& runtime, OrderCommand command, u16 target, const std::optional<FixedVec3>& ground, bool queued) {
  std::string text = issue_selection_orders(runtime, command, target, ground, queued);
  if (!text.empty()) runtime.state.status_text = std::move(text);
  finish_issued_command(runtime);
}

// What the click means at the unit or the ground under the pointer, by the cursor that shows there.
bool act_under_pointer(Runtime& runtime, f32 x, f32 y, i32 clicks, bool queued) {
  World& world = runtime.match->world;
  const u16 unit = pointer_state(runtime).cursor_unit;
  const input::OrderCursor cursor = pick_match_cursor(runtime);
  const OrderCommand command = input::pointer_command(world);
  // False means that the click did nothing, which lets the caller fall back to selecting the unit
  // under the pointer.
  switch (static_cast<ClickAction>(input::click_action(world, command, cursor))) {
    case ClickAction::nothing:
      return false;
    case ClickAction::deselect:
      clear_local_selection(runtime);
      apply_match_hud_for_selection(runtime);
      return true;
    case ClickAction::select:
      if (unit == 0) return false;
      select_match_unit(runtime, x, y, clicks);
      return true;
    case ClickAction::order:
      break;
  }
  const auto ground = match_world_point(runtime, x, y);
  // An order needs a target: a unit or, failing that, a point on the ground.
  if (unit == 0 && !ground) return false;
  issue(runtime, command, unit, ground, queued);
  return true;
}

// The two last cases give a plain click. place_building gets here only from the radar, since on
// the battlefield it is handled earlier.
OrderCommand command_of(ArmedCommand armed) {
  switch (armed) {
    case ArmedCommand::move:
      return OrderCommand::move;
    case ArmedCommand::attack:
      return OrderCommand::attack;
    case ArmedCommand::blast:
      return OrderCommand::blast;
    case ArmedCommand::patrol:
      return OrderCommand::patrol;
    case ArmedCommand::repair:
      return OrderCommand::repair;
    case ArmedCommand::reclaim:
      return OrderCommand::reclaim;
    case ArmedCommand::capture:
      return OrderCommand::capture;
    case ArmedCommand::load:
      return OrderCommand::load;
    case ArmedCommand::unload:
      return OrderCommand::unload;
    case ArmedCommand::defend:
      return OrderCommand::defend;
    case ArmedCommand::none:
    case ArmedCommand::place_building:
      break;
  }
  return OrderCommand::click;
}

// With Control held: at whatever is there, friend or ground.
bool force_attack(Runtime& runtime, f32 x, f32 y) {
  const PointerState& pointer = pointer_state(runtime);
  // Without a unit of one's own, or when only watching, this answers false and the click goes on
  // as an ordinary one.
  if (pointer.primary_unit == 0 || (current_extension_state(runtime) & watching_only) != 0) return false;
  auto& match = *runtime.match;
  const auto ground = match_world_point(runtime, x, y);
  const bool queued = queueing(runtime);
  // A unit under the pointer is attacked by the whole selection. The primary unit is not a target
  // for itself: over it the order becomes an attack on the ground, given to the primary unit
  // alone.
  if (pointer.cursor_unit != 0 && pointer.cursor_unit != pointer.primary_unit) {
    for (const u16 unit : selected_local_ids(runtime)) {
      match.issue_attack_command(unit, pointer.cursor_unit, queued, ground ? &*ground : nullptr);
    }
    runtime.state.status_text = "Force attack";
    return true;
  }
  if (!ground) return false;
  match.issue_attack_ground(pointer.primary_unit, *ground, queued);
  runtime.state.status_text = "Force attack ground";
  return true;
}

}  // namespace

// Tries the radar first, then the battlefield; a click outside both does nothing. On the
// battlefield a pending building comes first, then the plain click, then the armed command.
void handle_match_left_click(Runtime& runtime, f32 x, f32 y, i32 clicks) {
  if (!runtime.match) return;
  // Has to come first: the unit under the pointer, read below through the reference, must belong
  // to this click and not to an earlier position.
  update_match_pointer(runtime, x, y);
  const PointerState& pointer = pointer_state(runtime);
  const ArmedCommand armed = command_state(runtime).armed;
  const bool queued = queueing(runtime);
  if (radar_contains(runtime, x, y)) {
    // On the radar an armed command is given to the selection at that spot; with nothing armed or
    // no unit selected, the camera moves there.
    if (pointer.primary_unit != 0 && armed != ArmedCommand::none) {
      issue(runtime, command_of(armed), pick_radar_unit(runtime, x, y), radar_world_point(runtime, x, y), queued);
    } else {
      pan_camera_from_radar(runtime, x, y);
    }
    return;
  }
  if (!battlefield_contains(runtime, x, y)) return;
  if (armed == ArmedCommand::place_building) return place_pending_build(runtime, x, y);

  const bool control = (runtime.match->world.key_state & held_control) != 0;
  if (armed == ArmedCommand::none) {
    // If the forced attack finds no target, the click is still handled as a plain one.
    if (control && force_attack(runtime, x, y)) return;
    if (!act_under_pointer(runtime, x, y, clicks, queued) && pointer.cursor_unit != 0) {
      select_match_unit(runtime, x, y, clicks);
    }
    return;
  }
  auto ground = match_world_point(runtime, x, y);
  // A reference into the shared command state, so the mark can be seen from outside while the
  // order is issued. It is cleared right after, or later orders would carry this click's mark.
  bool& snapped = command_state(runtime).snapped_point;
  // Only bare ground is snapped: a unit under the pointer stays the target. If nothing is near,
  // the clicked point is used as it is.
  if (armed == ArmedCommand::reclaim && pointer.cursor_unit == 0 && ground) {
    if (const auto near = snapped_reclaim_point(runtime, *ground)) {
      ground = near;
      snapped = true;
    }
  }
  std::string text = issue_selection_orders(runtime, command_of(armed), pointer.cursor_unit, ground, queued);
  snapped = false;
  // An empty answer leaves the command armed, so the player can click again at once. Only reclaim
  // says why nothing happened.
  if (!text.empty()) {
    runtime.state.status_text = std::move(text);
    finish_issued_command(runtime);
  } else if (armed == ArmedCommand::reclaim) {
    runtime.state.status_text = "Nothing to reclaim.";
  }
}

}  // namespace zq::app
