/*
 * Carries the view to a distant place in a smooth move. view_glide_to plans it, from the camera as
 * it stands to the corner that puts the place in the middle of the visible map, and
 * step_view_glide moves the view along by the clock until the time is up or the player takes over.
 */
#include "app/match/view/camera/view-glide.h"

#include <algorithm>
#include <cstdlib>

#include "app/core/runtime/runtime.h"
#include "app/match/view/camera/world-scaling.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "sim/match-runtime/match.h"

namespace zq::app {

std::optional<ViewGlide> view_glide_to(Runtime& runtime, const FixedVec3& place, u64 now) {
  const MapSize visible = visible_map_size(runtime);
  const MapPoint from = view_camera(runtime);
  const MapPoint to{(place.x >> 16) - visible.width / 2,
                    (place.z >> 16) - picture_lift(runtime, place.y) - visible.height / 2};
  // What happens at the edge is half hidden.
  const bool seen = std::abs(to.x - from.x) < visible.width * 3 / 8 && std::abs(to.y - from.y) < visible.height * 3 / 8;
  if (seen || match_camera(runtime).tracking) return {};
  return ViewGlide{from, to, match_camera(runtime).position, now};
}

void step_view_glide(Runtime& runtime, std::optional<ViewGlide>& glide, u64 now) {
  constexpr f64 duration = 0.8e9;
  if (!glide) return;
  const MatchCamera& camera = match_camera(runtime);
  const auto& pointer = pointer_state(runtime);
  if (camera.position != glide->now || camera.tracking || pointer.left.active || pointer.right.active)
    return glide.reset();
  const f64 part = std::min(static_cast<f64>(now - glide->began) / duration, 1.0);
  // Starts and ends gently: after a quarter of the time the view has gone 0.0625 * 2.5, about 16
  // percent of the way, and after half the time, half of it.
  const f64 way = part * part * (3 - 2 * part);
  place_match_view(runtime, glide->from.x + (glide->to.x - glide->from.x) * way,
                   glide->from.y + (glide->to.y - glide->from.y) * way);
  // Read back from the camera, so that the next step compares with the position it really got and
  // takes a difference for somebody else's move.
  glide->now = camera.position;
  if (part == 1) glide.reset();
}

}  // namespace zq::app
