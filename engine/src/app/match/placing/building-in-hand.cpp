/*
 * Finds where a building goes that a finger drags or a pad points with, trying the surest meaning
 * first. settled_site asks for the same building planned there, then for a free deposit, then for
 * free ground near by. site_in_hand gives a dragging finger that whole chain and a pad only the
 * deposits. An empty answer leaves the plain site standing.
 */
#include "app/match/placing/building-in-hand.h"

#include "app/controls/pad/pad-state.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/placing/build-outlines.h"
#include "app/match/placing/build-tool.h"
#include "app/match/placing/click-snap.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/armed-commands.h"

namespace zq::app {
namespace {

constexpr i32 near_plots = 3, near_bare_ground = 5;

}  // namespace

std::optional<PendingBuildSite> planned_site_meant(Runtime& runtime, FramePoint at) {
  constexpr f32 surely = 10;  // points from its middle, however small the map is shown
  return planned_site_under(runtime, at.x, at.y, touch_dispatch_access::points_to_pixels(runtime, surely));
}

std::optional<PendingBuildSite> deposit_site_meant(Runtime& runtime, FramePoint at) {
  // Asked here too, as a pad comes here without settled_site: a deposit must not pull away from a
  // site already planned.
  if (planned_site_meant(runtime, at)) return {};
  const auto site = free_deposit_near(runtime, at.x, at.y, near_plots);
  if (site) return site;
  // Nobody means the bare ground beside a deposit.
  const auto plain = build_site_under(runtime, at.x, at.y);
  const bool bare = plain && earns_nothing(*runtime.match, command_state(runtime), *plain);
  // The wider search runs only from ground that earns nothing. A deposit 4 plots away is out of
  // reach for the first search but within this one.
  return bare ? free_deposit_near(runtime, at.x, at.y, near_bare_ground) : std::nullopt;
}

std::optional<PendingBuildSite> settled_site(Runtime& runtime, FramePoint at) {
  if (const auto planned = planned_site_meant(runtime, at)) return planned;
  if (const auto deposit = deposit_site_meant(runtime, at)) return deposit;
  return free_site_near(runtime, at.x, at.y, near_plots);
}

FramePoint middle_shown(Runtime& runtime, const PendingBuildSite& site) {
  const auto at = project_match_point(runtime, live_viewport(runtime, view_camera(runtime)), site.position);
  return frame_point({at.x, at.y});
}

std::optional<PendingBuildSite> site_in_hand(Runtime& runtime, FramePoint at) {
  if (!placing_building(runtime)) return {};
  if (runtime.touch && touch_state(runtime).drag == FingerDrag::ghost) return settled_site(runtime, at);
  // The pad has to be in use and its magnetism switched on.
  const bool pad_pulls = runtime.pad && pad_state(runtime).in_hands && pad_settings(runtime).magnetism;
  return pad_pulls ? deposit_site_meant(runtime, at) : std::nullopt;
}

}  // namespace zq::app
