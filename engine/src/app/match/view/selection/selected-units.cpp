/*
 * Turns clicks and bands on the battlefield into a selection, or into orders against what a band
 * holds. The selection itself is a flag on each unit in the world; the pointer state adds one
 * primary unit and the running drag. Code that changes the flags calls adopt_selected_units
 * afterwards, which brings the primary unit and the HUD in line with them. A drag is kept as
 * points on the map and turned into canvas corners when asked for, by the same projection that
 * places the units.
 */
#include "app/match/view/selection/selected-units.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/scene/motion/mirrored-units.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/unit-panel.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selection-orders.h"
#include "app/match/view/selection/selection-shortcuts.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/units/carry.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

// Measured on each axis by itself and inclusive: 31 across and 31 down is still a click, 32 on
// either axis is a drag.
constexpr i32 click_reach = 31;  // map pixels

// A slot of type 0 holds no unit, so its flags don't count.
bool own_selected(const World& world, const Unit& unit) {
  return unit.type_index != 0 && unit.player_id == world.local_player && (unit.state_flags & unit_state::selected) != 0;
}

// Where the unit shows on the canvas.
MapPoint canvas_point(Runtime& runtime, f64 x, f64 y, f64 z) {
  // The 3D view projects through its own camera and wants fixed point, so 1.5 map pixels go in as
  // 98304.
  if (frame_painter(runtime) == FramePainter::metal_view) {
    const FixedVec3 point{trunc_i32(x * 65536), trunc_i32(y * 65536), trunc_i32(z * 65536)};
    const auto at = metal_project_point(runtime, live_viewport(runtime, view_camera(runtime)), point);
    return {at.x, at.y};
  }
  const MatchCamera& camera = match_camera(runtime);
  const MapPoint corner = battlefield_corner(runtime.layout), view = view_camera(runtime);
  // A zoom of 0 would draw every point into the corner, so anything not above 0 counts as 1.
  const f64 zoom = camera.zoom > 0 ? camera.zoom : 1;
  // In the flat view height lifts a point by half its amount. With the corner at 128,32, the view
  // at 1000,300 and zoom 2, the point x 1100, height 40, z 500 lands at 128 + 100 * 2 = 328 across
  // and 32 + (500 - 20 - 300) * 2 = 392 down.
  return {corner.x + static_cast<i32>(std::lround((x - view.x) * zoom)),
          corner.y + static_cast<i32>(std::lround((z - y / 2 - view.y) * zoom))};
}

// A single unit shows its health, as in "Name 240/300"; more show their number, as in "5 Name".
// Without a definition the maximum reads 0.
void show_selected(Runtime& runtime, const Unit& unit, u32 count) {
  const World& world = runtime.match->world;
  const UnitDef* definition = definition_of(world, unit);
  const std::string name = unit_info_name(runtime, unit.index);
  runtime.state.status_text = count == 1 ? name + " " + std::to_string(unit.health) + "/" +
                                               std::to_string(definition ? definition->max_damage : 0)
                                         : std::to_string(count) + " " + name;
}

// Units of players at other machines are drawn where the playout has them, not where the match does.
MapPoint canvas_point_above(Runtime& runtime, const Unit& unit, i32 height) {
  // Without a pose the unit's place in the match serves. `height` is fixed point like the
  // position, so it is added before the division.
  const auto pose = mirrored_pose(runtime.match.get(), runtime.match_models.get(), unit);
  const FixedVec3 at = pose ? pose->position : FixedVec3{unit.x, unit.y, unit.z};
  return canvas_point(runtime, at.x / 65536.0, (at.y + height) / 65536.0, at.z / 65536.0);
}

}  // namespace

// The point at the unit's feet, which area_order_units tests against the band.
MapPoint unit_canvas_point(Runtime& runtime, u16 id) {
  return canvas_point_above(runtime, runtime.match->world.units[id], 0);
}

MapPoint unit_click_point(Runtime& runtime, u16 id) {
  const Unit& unit = runtime.match->world.units[id];
  const UnitDef* definition = definition_of(runtime.match->world, unit);
  const bool metal = frame_painter(runtime) == FramePainter::metal_view;
  // Half the model's height lifts the point to the middle of the body. The flat view, or a unit
  // without a definition, keeps the point at the feet.
  return canvas_point_above(runtime, unit, metal && definition ? definition->model_height / 2 : 0);
}

std::vector<u16> selected_local_ids(Runtime& runtime) {
  std::vector<u16> ids;
  // One who only watches has no selection to command, whatever the flags say.
  if (!runtime.match || (current_extension_state(runtime) & watching_only) != 0) return ids;
  const World& world = runtime.match->world;
  // Index 0 stands for no unit, so the walk starts at 1. The list comes out in rising order, and
  // its front is the lowest index.
  for (u32 i = 1; i < world.unit_count; ++i) {
    if (own_selected(world, world.units[i])) ids.push_back(static_cast<u16>(i));
  }
  return ids;
}

// Keeps the primary unit while it is still selected, else takes the lowest index: primary 7 with 3
// and 9 selected becomes 3, and with nothing selected 0. A caller that wants a certain primary
// unit sets it before the call.
void adopt_selected_units(Runtime& runtime) {
  if (!runtime.match) return;
  // A watcher loses both the selection and the armed command. The list below is then empty, so the
  // primary unit falls to 0.
  if (current_extension_state(runtime) & watching_only) {
    clear_local_selection(runtime);
    reset_match_command(runtime);
  }
  PointerState& pointer = pointer_state(runtime);
  const std::vector<u16> selected = selected_local_ids(runtime);
  if (std::find(selected.begin(), selected.end(), pointer.primary_unit) == selected.end()) {
    pointer.primary_unit = selected.empty() ? u16{0} : selected.front();
  }
  apply_match_hud_for_selection(runtime);
}

// Clears the flags but not the primary unit, which stays stale until adopt_selected_units runs. Of
// the selection hooks only the one for clearing is passed on.
void clear_local_selection(Runtime& runtime) {
  if (!runtime.match) return;
  sim::selection::Hooks hooks;
  hooks.user = &runtime;
  hooks.selection_cleared = selection_hooks(runtime).selection_cleared;
  sim::selection::clear_selection(runtime.match->world, hooks);
}

void select_match_unit(Runtime& runtime, f32 x, f32 y, i32 clicks) {
  if (!runtime.match) return;
  update_match_pointer(runtime, x, y);
  World& world = runtime.match->world;
  PointerState& pointer = pointer_state(runtime);
  // Read after the pointer was brought to x and y, so that it is the unit under this click and not
  // under an earlier position.
  const u16 clicked = pointer.cursor_unit;
  // Shift wins over a double click: with it held, two clicks don't spread to the whole kind.
  const bool additive = shift_held(runtime, ModifierUse::selection), whole_kind = clicks >= 2 && !additive;
  sim::selection::select_cursor_unit(*runtime.view, on_screen_lists(runtime), additive, selection_hooks(runtime));
  // If the clicked unit is not an own, selected one after the click, there is no kind to spread to
  // and no name to show.
  if (clicked == 0 || !own_selected(world, world.units[clicked])) return adopt_selected_units(runtime);

  const Unit& unit = world.units[clicked];
  u32 count = 1;
  if (whole_kind) {
    // Goes through the whole world, not only what is on screen. The clicked unit is passed over
    // because `count` starts at 1 for it.
    for (u32 i = 1; i < world.unit_count; ++i) {
      Unit& other = world.units[i];
      if (i != clicked && other.type_index == unit.type_index && other.player_id == world.local_player &&
          selectable(*runtime.match, static_cast<u16>(i))) {
        other.state_flags |= unit_state::selected;
        ++count;
      }
    }
  }
  // Set before the call below, which keeps it because the unit is selected. With Shift the former
  // primary unit stays.
  if (!additive) pointer.primary_unit = clicked;
  adopt_selected_units(runtime);
  show_selected(runtime, unit, count);
}

// The band reaches the simulation as map points in `drag_box`, and for the 3D view also as a
// rectangle on the canvas.
void box_select_units(Runtime& runtime, MapPoint first, MapPoint last, bool additive) {
  if (!runtime.match) return;
  const f64 zoom = match_camera(runtime).zoom > 0 ? match_camera(runtime).zoom : 1;
  const MapPoint corner = battlefield_corner(runtime.layout), view = view_camera(runtime);
  const MapPoint corners[] = {first, last};
  for (int i = 0; i < 2; ++i) {
    // Undoes the flat projection: with the corner at 128, zoom 2 and the view at 1000, canvas 328
    // gives (328 - 128) / 2 + 1000 = 1100. Each corner fills three numbers, x, height and z, with
    // the height at 0.
    runtime.view->drag_box[i * 3] = static_cast<i32>(std::lround((corners[i].x - corner.x) / zoom)) + view.x;
    runtime.view->drag_box[i * 3 + 1] = 0;
    runtime.view->drag_box[i * 3 + 2] = static_cast<i32>(std::lround((corners[i].y - corner.y) / zoom)) + view.y;
  }
  if (!additive) pointer_state(runtime).primary_unit = 0;
  std::optional<sim::selection::ScreenRect> on_canvas;
  // A band can be drawn in any direction, so the corners are sorted here into left, top, right and
  // bottom.
  if (frame_painter(runtime) == FramePainter::metal_view)
    on_canvas = {std::min(first.x, last.x), std::min(first.y, last.y), std::max(first.x, last.x),
                 std::max(first.y, last.y)};
  const bool found = sim::selection::select_units_in_box(*runtime.view, on_screen_lists(runtime), additive,
                                                         selection_hooks(runtime), on_canvas);
  // The filter has to run between selecting and adopting: the primary unit and the HUD must be
  // taken from the units that it leaves.
  selection_shortcut_drag_filter(runtime);
  adopt_selected_units(runtime);
  // The number is counted afresh, so it is the one after the filter.
  runtime.state.status_text =
      found ? std::to_string(selected_local_ids(runtime).size()) + " selected" : std::string("No units");
}

bool given_by_band(OrderCommand command) {
  switch (command) {
    case OrderCommand::attack:
    case OrderCommand::blast:
    case OrderCommand::repair:
    case OrderCommand::reclaim:
      return true;
    default:
      return false;
  }
}

// Goes through the targets in rising index and gives each to all selected units that can do it. A
// unit's first accepted order replaces what it was doing, unless the player is queueing, and the
// later ones line up behind it.
void area_order_units(Runtime& runtime, MapPoint first, MapPoint last, OrderCommand command) {
  if (!runtime.match) return;
  const bool repairs = command == OrderCommand::repair, reclaims = command == OrderCommand::reclaim;
  auto& match = *runtime.match;
  const World& world = match.world;
  // Answers true when the order was accepted. Attack and blast share one way, and a repair of a
  // unit that is still being built becomes help with building it.
  const auto order = [&](u16 unit, const Unit& target, bool queued) {
    if (reclaims) return !issue_reclaim(match, unit, target.index, queued).refused();
    if (!repairs) return issue_attack_command(match, unit, target.index, queued);
    const auto issue =
        target.build_remaining != 0 ? sim::match_runtime::issue_help_build : sim::match_runtime::issue_repair;
    return !issue(match, unit, target.index, queued).refused();
  };
  // Who can't do it would give up all orders over it: works what they are to build, and silos their rounds.
  const auto unable = [&](u16 id) {
    const Unit& unit = world.units[id];
    const UnitDef& type = *definition_of(world, unit);
    // For attack and blast nobody is struck off. Repair needs a builder and reclaim the ability to
    // reclaim, and both need a unit that can move.
    const bool works = repairs ? type.unit_flags & unit_flag_builder : type.ability_flags & unit_ability_reclaim;
    return (repairs || reclaims) && !(unit.has_movement && works);
  };
  std::vector<u16> selected = selected_local_ids(runtime), ordered;
  std::erase_if(selected, unable);
  u32 targets = 0;
  for (u32 i = 1; i < world.unit_count; ++i) {
    const u16 target = static_cast<u16>(i);
    const Unit& unit = world.units[i];
    // Units that the viewing player can't see are passed over, so a band neither orders against
    // them nor counts them.
    if (!selectable(match, target) || !unit_visible(match, world.viewing_player, unit)) continue;
    const bool own = unit.player_id == world.local_player;
    // Repair takes own units only, attack and blast only those of others, and reclaim takes both.
    if (repairs ? !own : !reclaims && own) continue;
    const MapPoint place = unit_canvas_point(runtime, target);
    if (place.x < std::min(first.x, last.x) || place.x > std::max(first.x, last.x) ||
        place.y < std::min(first.y, last.y) || place.y > std::max(first.y, last.y)) {
      continue;
    }
    ++targets;
    for (const u16 id : selected) {
      // A unit enters `ordered` with its first accepted order. With targets 10 and 11 it gets 10
      // at once and 11 queued; if 10 is refused, 11 is still its first and is not queued behind
      // old orders.
      const bool again = std::ranges::count(ordered, id) != 0;
      if (id != target && order(id, unit, queueing(runtime) || again) && !again) ordered.push_back(id);
    }
  }
  // Counts the targets in the band, whether or not a unit accepted an order against them.
  finish_issued_command(runtime);
  runtime.state.status_text = (repairs ? "repair " : reclaims ? "reclaim " : "attack ") + std::to_string(targets);
}

// Where the pointer meets no ground no drag begins. Otherwise press and current point start out
// the same, so a press without motion has no length.
void begin_match_drag(Runtime& runtime, f32 x, f32 y) {
  if (const auto ground = match_pointer_ground(runtime, x, y)) {
    pointer_state(runtime).left = {true, *ground, *ground, frontend_tick(runtime)};
  }
}

void track_match_drag(Runtime& runtime) {
  LeftDrag& drag = pointer_state(runtime).left;
  if (!drag.active) return;
  // Off the ground the last good point stays, so the band doesn't jump.
  if (const auto ground = match_pointer_ground(runtime, runtime.state.pointer_x, runtime.state.pointer_y)) {
    drag.current = *ground;
  }
}

// Without a running drag the answer is a click. The time is exclusive: 24 ticks still pass, 25
// don't. Only the latest point counts, so a quick drag that came back to its start is a click too.
bool match_drag_is_click(Runtime& runtime) {
  const LeftDrag& drag = pointer_state(runtime).left;
  if (!drag.active) return true;
  return frontend_tick(runtime) - drag.press_tick < longest_click &&
         std::abs(drag.current.x - drag.press.x) <= click_reach &&
         std::abs(drag.current.z - drag.press.z) <= click_reach;
}

DragCorners match_drag_corners(Runtime& runtime) {
  const LeftDrag& drag = pointer_state(runtime).left;
  if (!drag.active) return {};
  // Projected anew at each call, so the band stays on its ground when the camera moves. Drag
  // points are in whole map pixels and need no division by 65536.
  const auto corner = [&](const FixedVec3& point) { return canvas_point(runtime, point.x, point.y, point.z); };
  return {corner(drag.press), corner(drag.current)};
}

}  // namespace zq::app
