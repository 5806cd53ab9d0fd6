#include "app/controls/touch/fingers/placement-ghost.h"

#include <algorithm>

#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/made-input.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/placing/build-tool.h"
#include "app/match/placing/click-snap.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/armed-commands.h"
#include "base/measures.h"
#include "data/languages.h"

namespace zq::app::touch_dispatch_access {
namespace {

constexpr i32 near_plots = 3;

FramePoint middle_of(Runtime& runtime, const PendingBuildSite& site) {
  const auto at = project_match_point(runtime, live_viewport(runtime, view_camera(runtime)), site.position);
  return frame_point({at.x, at.y});
}

bool site_takes_building(Runtime& runtime, FramePoint at) {
  const auto site = build_site_under(runtime, at.x, at.y);
  return site && site->buildable;
}

// The finger lies on the frame that another has left there.
bool means_ghost(Runtime& runtime, FramePoint at) {
  if (!touch_state(runtime).ghost_waits) return false;
  const FramePoint ghost = frame_point(touch_state(runtime).hud.placement.ghost);
  if ((at - ghost).length() <= points_to_pixels(runtime, reach_points)) return true;
  const auto site = build_site_under(runtime, ghost.x, ghost.y);
  const auto point = build_cursor_point(runtime, at.x, at.y);
  return site && point && std::abs(point->x - site->position.x) <= site->width * half_plot &&
         std::abs(point->z - site->position.z) <= site->depth * half_plot;
}

}  // namespace

void refresh_placement(Runtime& runtime) {
  TouchState& touch = touch_state(runtime);
  touch_hud::Placement& placement = touch.hud.placement;
  if (!placing_building(runtime)) touch.placement_with_pointer = false;
  if (!placing_building(runtime) || touch.pointer_in_use || touch.placement_with_pointer) {
    placement = {};
    if (touch.drag == FingerDrag::ghost) touch.drag = FingerDrag::none;
    return;
  }
  if (!std::exchange(placement.active, true)) {
    placement.ghost = floored(battlefield_centre(runtime));
    touch.ghost_waits = false;
  }
  move_pointer(runtime, frame_point(placement.ghost));
  placement.site_ok = site_takes_building(runtime, frame_point(placement.ghost));
  const UnitDef* definition = order_panel_table(runtime).definition(command_state(runtime).build_type);
  placement.building = definition ? data::languages::unit_display_name(*definition) : "";
}

void hand_placement_to_touch(Runtime& runtime) {
  TouchState& touch = touch_state(runtime);
  touch_hud::Placement& placement = touch.hud.placement;
  if (!std::exchange(touch.placement_with_pointer, false) || !placing_building(runtime) || placement.active) return;
  const FramePoint pointer{runtime.state.pointer_x, runtime.state.pointer_y};
  placement.active = true;
  placement.ghost = rounded(on_open_battlefield(runtime, pointer) ? pointer : battlefield_centre(runtime));
}

void move_ghost(Runtime& runtime, FramePoint to) {
  TouchState& touch = touch_state(runtime);
  const MapPoint corner = battlefield_corner(runtime.layout);
  const MapSize size = battlefield_size(runtime.layout);
  touch.drag_point = to;
  touch.hud.placement.ghost = {std::clamp(rounded(to).x, corner.x, corner.x + std::max(size.width - 1, 0)),
                               std::clamp(rounded(to).y, corner.y, corner.y + std::max(size.height - 1, 0))};
  move_pointer(runtime, frame_point(touch.hud.placement.ghost));
}

std::optional<FramePoint> deposit_near(Runtime& runtime, FramePoint at) {
  const auto site = build_site_near(runtime, at.x, at.y, near_plots);
  // Who means the drill that is planned there, to take it back, points at it.
  const bool free = site && site->planned != PlannedThere::the_same;
  return free ? std::optional{middle_of(runtime, *site)} : std::nullopt;
}

void settle_ghost(Runtime& runtime) {
  TouchState& touch = touch_state(runtime);
  touch.ghost_waits = true;
  const FramePoint ghost = frame_point(touch.hud.placement.ghost);
  if (const auto deposit = deposit_near(runtime, ghost)) return move_ghost(runtime, *deposit);
  const auto site = free_site_near(runtime, ghost.x, ghost.y, near_plots);
  if (site) move_ghost(runtime, middle_of(runtime, *site));
}

void tap_ghost(Runtime& runtime, FramePoint at) {
  if (means_ghost(runtime, at)) return place_at(runtime, at);
  const TouchState& touch = touch_state(runtime);
  const bool waited = touch.ghost_waits;
  const auto before = touch.hud.placement.ghost;
  move_ghost(runtime, at);
  settle_ghost(runtime);
  // The same tap again, at a place that the frame gave way from.
  if (waited && touch.hud.placement.ghost == before) place_at(runtime, frame_point(before));
}

void place_at(Runtime& runtime, FramePoint at) {
  TouchState& touch = touch_state(runtime);
  if (!touch.hud.placement.active) return;
  if (!means_ghost(runtime, at)) {
    move_ghost(runtime, at);
    settle_ghost(runtime);
  }
  touch.ghost_waits = false;
  const FramePoint ghost = frame_point(touch.hud.placement.ghost);
  if (!site_takes_building(runtime, ghost)) play_haptic(runtime, Haptic::refused);
  refresh_pointer_modifiers(runtime);
  place_pending_build(runtime, ghost.x, ghost.y);
  use_latch(runtime, touch_hud::ActionClass::order);
}

}  // namespace zq::app::touch_dispatch_access
