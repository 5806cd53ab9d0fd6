/*
 * Keeps the ghost of a building that is being placed by touch, and gives the build order at its
 * place. A refresh brings the ghost into line with the build tool, a drag moves it within the
 * battlefield, and a tap places the building there. Touch and mouse share one placement: while
 * TouchState leaves it to the pointer there is no ghost, until it is handed over.
 */
#include "app/controls/touch/fingers/placement-ghost.h"

#include <algorithm>

#include "app/controls/touch/fingers/control-taps.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/made-input.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/armed-commands.h"
#include "data/languages.h"

namespace zq::app::touch_dispatch_access {
namespace {

constexpr f32 on_ghost = 44;  // points from it that still mean it

bool site_takes_building(Runtime& runtime, FramePoint at) {
  const auto site = build_site_shown(runtime, at.x, at.y);
  return site && site->buildable;
}

}  // namespace

void refresh_placement(Runtime& runtime) {
  TouchState& touch = touch_state(runtime);
  touch_hud::Placement& placement = touch.hud.placement;
  if (!placing_building(runtime)) touch.placement_with_pointer = false;
  if (!placing_building(runtime) || touch.pointer_in_use || touch.placement_with_pointer) {
    placement = {};
    // A drag of the ghost can't outlive it.
    if (touch.drag == FingerDrag::ghost) touch.drag = FingerDrag::none;
    return;
  }
  // Only a placement that has just begun starts at the centre; later refreshes keep the ghost
  // where it was put.
  if (!std::exchange(placement.active, true)) placement.ghost = floored(battlefield_centre(runtime.layout));
  move_pointer(runtime, frame_point(placement.ghost));
  placement.site_ok = site_takes_building(runtime, frame_point(placement.ghost));
  const UnitDef* definition = order_panel_table(runtime.match.get()).definition(command_state(runtime).build_type);
  placement.building = definition ? data::languages::unit_display_name(*definition) : "";
}

void hand_placement_to_touch(Runtime& runtime) {
  TouchState& touch = touch_state(runtime);
  touch_hud::Placement& placement = touch.hud.placement;
  // The flag is cleared even when nothing is handed over. Setting `active` here keeps the next
  // refresh_placement from moving the ghost to the centre.
  if (!std::exchange(touch.placement_with_pointer, false) || !placing_building(runtime) || placement.active) return;
  const FramePoint pointer{runtime.state.pointer_x, runtime.state.pointer_y};
  placement.active = true;
  placement.ghost = rounded(on_open_battlefield(runtime, pointer) ? pointer : battlefield_centre(runtime.layout));
}

void move_ghost(Runtime& runtime, FramePoint to) {
  TouchState& touch = touch_state(runtime);
  const MapPoint corner = battlefield_corner(runtime.layout);
  const MapSize size = battlefield_size(runtime.layout);
  // The drag point stays unclamped and only the ghost is held at the edge.
  touch.drag_point = to;
  // With a corner at 100 and a width of 800 the ghost stays within 100 to 899. For an empty
  // battlefield `max` keeps the upper bound from falling below the lower, which std::clamp doesn't
  // allow.
  touch.hud.placement.ghost = {std::clamp(rounded(to).x, corner.x, corner.x + std::max(size.width - 1, 0)),
                               std::clamp(rounded(to).y, corner.y, corner.y + std::max(size.height - 1, 0))};
  move_pointer(runtime, frame_point(touch.hud.placement.ghost));
}

void place_at(Runtime& runtime, FramePoint at) {
  const touch_hud::Placement& placement = touch_state(runtime).hud.placement;
  if (!placement.active) return;
  // A tap near the ghost means the ghost, so it stays exactly where it was set; one farther off
  // moves it there first. `placement` is a reference, so the next line reads the moved ghost.
  if ((at - frame_point(placement.ghost)).length() > points_to_pixels(runtime, on_ghost)) move_ghost(runtime, at);
  const FramePoint ghost = frame_point(placement.ghost);
  if (!site_takes_building(runtime, ghost)) play_haptic(runtime, Haptic::refused);
  // The modifiers have to be current before the order is given, and the latch is spent only after
  // it.
  refresh_pointer_modifiers(runtime);
  place_pending_build(runtime, ghost.x, ghost.y);
  use_latch(runtime, touch_hud::ActionClass::order);
}

}  // namespace zq::app::touch_dispatch_access
