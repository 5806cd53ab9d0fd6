#include "app/controls/touch/fingers/placement-ghost.h"

#include <algorithm>

#include "app/controls/pad/pad-state.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/made-input.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/placing/build-outlines.h"
#include "app/match/placing/build-tool.h"
#include "app/match/placing/click-snap.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/armed-commands.h"
#include "base/measures.h"
#include "data/languages.h"

namespace zq::app::touch_dispatch_access {
namespace {

constexpr i32 near_plots = 3, near_bare_ground = 5;

FramePoint middle_of(Runtime& runtime, const PendingBuildSite& site) {
  const auto at = project_match_point(runtime, live_viewport(runtime, view_camera(runtime)), site.position);
  return frame_point({at.x, at.y});
}

bool site_takes_building(Runtime& runtime, FramePoint at) {
  const auto site = build_site_under(runtime, at.x, at.y);
  return site && site->buildable;
}

// The same building, ordered before and meant by the finger.
std::optional<PendingBuildSite> planned_under(Runtime& runtime, FramePoint at) {
  constexpr f32 surely = 10;  // points from its middle, however small the map is shown
  return planned_site_under(runtime, at.x, at.y, points_to_pixels(runtime, surely));
}

// The finger lies on the frame that another has left there.
bool means_ghost(Runtime& runtime, FramePoint at) {
  if (!touch_state(runtime).ghost_waits) return false;
  const FramePoint ghost = frame_point(touch_state(runtime).hud.placement.ghost);
  const auto site = build_site_under(runtime, ghost.x, ghost.y);
  if (site && site->planned == PlannedThere::the_same) {  // an order is not taken back by a tap beside it
    const auto planned = planned_under(runtime, at);
    return planned && planned->position == site->position;
  }
  if ((at - ghost).length() <= points_to_pixels(runtime, reach_points)) return true;
  const auto point = build_cursor_point(runtime, at.x, at.y);
  return site && point && std::abs(point->x - site->position.x) <= site->width * half_plot &&
         std::abs(point->z - site->position.z) <= site->depth * half_plot;
}

// There is no room for another beside what is planned, or it has given way to where a drill finds nothing: that builds
// only who taps on the frame itself.
bool settled_badly(Runtime& runtime, FramePoint from) {
  const FramePoint ghost = frame_point(touch_state(runtime).hud.placement.ghost);
  const auto site = build_site_under(runtime, ghost.x, ghost.y);
  if (!site) return false;
  if (site->planned == PlannedThere::the_same) return !planned_under(runtime, ghost);
  return ghost != frame_point(rounded(from)) && earns_nothing(*runtime.match, command_state(runtime), *site);
}

std::optional<PendingBuildSite> deposit_site_near(Runtime& runtime, FramePoint at) {
  if (planned_under(runtime, at)) return {};
  const auto site = free_deposit_near(runtime, at.x, at.y, near_plots);
  if (site) return site;
  // Nobody means the bare ground beside a deposit.
  const auto plain = build_site_under(runtime, at.x, at.y);
  const bool bare = plain && earns_nothing(*runtime.match, command_state(runtime), *plain);
  return bare ? free_deposit_near(runtime, at.x, at.y, near_bare_ground) : std::nullopt;
}

std::optional<PendingBuildSite> settled_site(Runtime& runtime, FramePoint at) {
  if (const auto planned = planned_under(runtime, at)) return planned;
  if (const auto deposit = deposit_site_near(runtime, at)) return deposit;
  return free_site_near(runtime, at.x, at.y, near_plots);
}

void begin_placement(Runtime& runtime, touch_hud::Point at) {
  TouchState& touch = touch_state(runtime);
  touch.hud.placement.active = true;
  touch.hud.placement.ghost = at;
  touch.ghost_waits = false;
  touch.building_placed = command_state(runtime).buildings_chosen;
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
  if (!placement.active || touch.building_placed != command_state(runtime).buildings_chosen)
    begin_placement(runtime, floored(battlefield_centre(runtime.layout)));
  move_pointer(runtime, frame_point(placement.ghost));
  const FramePoint ghost = frame_point(placement.ghost);
  const auto site = build_site_shown(runtime, ghost.x, ghost.y);
  placement.site_ok = site && site->buildable;
  const UnitDef* definition = order_panel_table(runtime.match.get()).definition(command_state(runtime).build_type);
  placement.building = definition ? data::languages::unit_display_name(*definition) : "";
}

void hand_placement_to_touch(Runtime& runtime) {
  TouchState& touch = touch_state(runtime);
  const bool of_pointer = std::exchange(touch.placement_with_pointer, false);
  if (of_pointer && placing_building(runtime) && !touch.hud.placement.active) {
    const FramePoint pointer{runtime.state.pointer_x, runtime.state.pointer_y};
    begin_placement(runtime,
                    rounded(on_open_battlefield(runtime, pointer) ? pointer : battlefield_centre(runtime.layout)));
  }
  refresh_placement(runtime);  // the building may have been chosen since the last frame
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
  const auto site = deposit_site_near(runtime, at);
  return site ? std::optional{middle_of(runtime, *site)} : std::nullopt;
}

void settle_ghost(Runtime& runtime) {
  TouchState& touch = touch_state(runtime);
  touch.ghost_waits = true;
  if (const auto site = settled_site(runtime, frame_point(touch.hud.placement.ghost)))
    move_ghost(runtime, middle_of(runtime, *site));
}

std::optional<PendingBuildSite> site_in_hand(Runtime& runtime, FramePoint at) {
  if (!placing_building(runtime)) return {};
  if (runtime.touch && touch_state(runtime).drag == FingerDrag::ghost) return settled_site(runtime, at);
  const bool pad_pulls = runtime.pad && pad_state(runtime).in_hands && pad_settings(runtime).magnetism;
  return pad_pulls ? deposit_site_near(runtime, at) : std::nullopt;
}

void tap_ghost(Runtime& runtime, FramePoint at) {
  if (means_ghost(runtime, at)) return place_at(runtime, at);
  const TouchState& touch = touch_state(runtime);
  const bool waited = touch.ghost_waits;
  const auto before = touch.hud.placement.ghost;
  move_ghost(runtime, at);
  settle_ghost(runtime);
  // The same tap again, at a place that the frame gave way from.
  if (waited && touch.hud.placement.ghost == before && !settled_badly(runtime, at))
    place_at(runtime, frame_point(before));
}

void place_at(Runtime& runtime, FramePoint at) {
  TouchState& touch = touch_state(runtime);
  if (!touch.hud.placement.active) return;
  if (!means_ghost(runtime, at)) {
    move_ghost(runtime, at);
    settle_ghost(runtime);
    if (settled_badly(runtime, at)) return play_haptic(runtime, Haptic::refused);
  }
  touch.ghost_waits = false;
  const FramePoint ghost = frame_point(touch.hud.placement.ghost);
  if (!site_takes_building(runtime, ghost)) play_haptic(runtime, Haptic::refused);
  refresh_pointer_modifiers(runtime);
  place_pending_build(runtime, ghost.x, ghost.y);
  use_latch(runtime, touch_hud::ActionClass::order);
}

}  // namespace zq::app::touch_dispatch_access
