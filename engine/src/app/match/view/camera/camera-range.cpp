/*
 * Converts the widths that controls cover, in canvas pixels, to map pixels at the current zoom and
 * widens the camera's limits by them.
 */
#include "app/match/view/camera/camera-range.h"

#include <algorithm>
#include <cmath>

#include "app/core/runtime/runtime.h"
#include "app/match/view/camera-and-modifiers.h"

namespace zq::app {

MapPoint CameraRange::nearest(MapPoint camera) const {
  return {std::clamp(camera.x, first.x, last.x), std::clamp(camera.y, first.y, last.y)};
}

CameraRange camera_range(Runtime& runtime) {
  const MapSize shown = shown_map_size(runtime), visible = visible_map_size(runtime);
  const auto covered = edges_under_controls(runtime);
  const auto on_map = [zoom = match_camera(runtime).zoom](i32 pixels) {
    return static_cast<i32>(std::lround(static_cast<f32>(pixels) / (zoom > 0 ? zoom : 1)));
  };
  const MapPoint first{-on_map(covered.left), -on_map(covered.top)};
  // A map smaller than the view would put `last` before `first`, and `std::clamp` in `nearest`
  // needs them in order.
  return {first,
          {std::max(first.x, shown.width + on_map(covered.right) - visible.width),
           std::max(first.y, shown.height + on_map(covered.bottom) - visible.height)}};
}

}  // namespace zq::app
