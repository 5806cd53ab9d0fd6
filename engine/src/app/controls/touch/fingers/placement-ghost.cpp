#include "app/controls/touch/fingers/placement-ghost.h"

#include <algorithm>

#include "app/controls/touch/fingers/control-taps.h"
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
#include "app/sound/sounds.h"
#include "base/measures.h"
#include "data/languages.h"

namespace zq::app::touch_dispatch_access {
namespace {

// The frame waits for another tap, but there is no room for another beside what is planned, or it has given way to
// where a drill finds nothing: that builds only who taps on the frame itself.
bool settled_badly(Runtime& runtime) {
  const auto& put = touch_state(runtime).ghost_put;
  const FramePoint ghost = frame_point(touch_state(runtime).hud.placement.ghost);
  const auto site = build_site_under(runtime, ghost.x, ghost.y);
  if (!put || !site) return false;
  if (site->planned == PlannedThere::the_same) return !planned_site_meant(runtime, ghost.x, ghost.y);
  return ghost != frame_point(rounded(*put)) && earns_nothing(*runtime.match, command_state(runtime), *site);
}

// The finger lies on the frame that another has left there, or again where that one lay.
bool means_ghost(Runtime& runtime, FramePoint at) {
  const auto& put = touch_state(runtime).ghost_put;
  if (!put) return false;
  const FramePoint ghost = frame_point(touch_state(runtime).hud.placement.ghost);
  const auto site = build_site_under(runtime, ghost.x, ghost.y);
  if (site && site->planned == PlannedThere::the_same) {  // an order is not taken back by a tap beside it
    const auto planned = planned_site_meant(runtime, at.x, at.y);
    return planned && planned->position == site->position;
  }
  const f32 reach = points_to_pixels(runtime, reach_points);
  if ((at - ghost).length() <= reach || ((at - *put).length() <= reach && !settled_badly(runtime))) return true;
  const auto point = build_cursor_point(runtime, at.x, at.y);
  return site && point && std::abs(point->x - site->position.x) <= site->width * half_plot &&
         std::abs(point->z - site->position.z) <= site->depth * half_plot;
}

touch_hud::PlacingTap next_tap(Runtime& runtime) {
  using enum touch_hud::PlacingTap;
  const auto& last = touch_state(runtime).ghost_put;
  if (!last) return put;
  const FramePoint ghost = frame_point(touch_state(runtime).hud.placement.ghost);
  const auto site = build_site_under(runtime, ghost.x, ghost.y);
  if (!site || !site->buildable) return nothing;
  if (site->planned == PlannedThere::the_same) return means_ghost(runtime, *last) ? take_back : nothing;
  return settled_badly(runtime) ? build_on_frame : build;
}

void begin_placement(Runtime& runtime, touch_hud::Point at) {
  TouchState& touch = touch_state(runtime);
  touch.hud.placement.active = true;
  touch.hud.placement.ghost = at;
  touch.ghost_put.reset();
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
  placement.next_tap = next_tap(runtime);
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

FramePoint middle_shown(Runtime& runtime, const PendingBuildSite& site) {
  const auto at = project_match_point(runtime, live_viewport(runtime, view_camera(runtime)), site.position);
  return frame_point({at.x, at.y});
}

void settle_ghost(Runtime& runtime) {
  const FramePoint put = frame_point(touch_state(runtime).hud.placement.ghost);
  touch_state(runtime).ghost_put = put;
  if (const auto site = settled_site(runtime, put.x, put.y)) move_ghost(runtime, middle_shown(runtime, *site));
}

void tap_ghost(Runtime& runtime, FramePoint at) {
  touch_state(runtime).hud.tip = {};
  if (means_ghost(runtime, at)) return place_at(runtime, at);
  const bool waited = touch_state(runtime).ghost_put.has_value();
  const auto before = touch_state(runtime).hud.placement.ghost;
  move_ghost(runtime, at);
  settle_ghost(runtime);
  // Beside the last tap, but the frame gives way to the same place.
  if (waited && touch_state(runtime).hud.placement.ghost == before && !settled_badly(runtime))
    place_at(runtime, frame_point(before));
}

void place_at(Runtime& runtime, FramePoint at) {
  TouchState& touch = touch_state(runtime);
  if (!touch.hud.placement.active) return;
  if (!means_ghost(runtime, at)) {
    move_ghost(runtime, at);
    settle_ghost(runtime);
    if (settled_badly(runtime)) return play_haptic(runtime, Haptic::refused);
  }
  const FramePoint ghost = frame_point(touch.hud.placement.ghost);
  refresh_pointer_modifiers(runtime);
  const auto site = build_site_under(runtime, ghost.x, ghost.y);
  if (site && !site->buildable) {
    play_haptic(runtime, Haptic::refused);
    return play_interface_sound(runtime, "notoktobuild");
  }
  // Who has taken an order back may want it after all.
  const bool takes_back = site && site->planned == PlannedThere::the_same;
  touch.ghost_put = takes_back ? std::optional{ghost} : std::nullopt;
  place_pending_build(runtime, ghost.x, ghost.y);
  touch.built = {now_ns(runtime), at};
  use_latch(runtime, touch_hud::ActionClass::order);
}

}  // namespace zq::app::touch_dispatch_access
