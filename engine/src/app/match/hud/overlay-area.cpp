/*
 * Finds the part of the battlefield left to texts and panels, and places points in it.
 * overlay_area is the base of the other functions, which add the shift to the battlefield's
 * picture or the test of a point.
 */
#include "app/match/hud/overlay-area.h"

#include <cmath>

#include "app/controls/touch/placed-hud.h"
#include "app/core/runtime/runtime.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "ui/display-layout/layout-mapping.h"

namespace zq::app {

using ui::display_layout::Rect;

Rect overlay_area(Runtime& runtime) {
  // Without an area between placed controls the whole battlefield counts.
  if (const auto area = area_between_controls(runtime)) return *area;
  const MapPoint corner = battlefield_corner(runtime.layout);
  const MapSize size = battlefield_size(runtime.layout);
  return {corner.x, corner.y, size.width, size.height};
}

Rect overlay_area_on_picture(Runtime& runtime) {
  const Rect area = overlay_area(runtime);
  const CanvasPoint corner = canvas_paint(runtime.layout, area.x, area.y);
  return {corner.x, corner.y, area.width, area.height};
}

bool overlay_area_contains(Runtime& runtime, f32 x, f32 y) {
  const Rect area = overlay_area(runtime);
  const auto within = [](f32 at, i32 from, i32 size) {
    // The far edge is outside: from 128 with size 512, 128 counts and 640 doesn't.
    return at >= static_cast<f32>(from) && at < static_cast<f32>(from + size);
  };
  return within(x, area.x, area.width) && within(y, area.y, area.height) && battlefield_contains(runtime, x, y);
}

CanvasPoint overlay_point(Runtime& runtime, i32 x, i32 y) {
  constexpr i32 column_width = 128, bar_height = 32;
  const auto& layout = runtime.layout;
  const Rect area = overlay_area_on_picture(runtime);
  // Here the picture's battlefield starts at (128, 32) and scales from there: x 192 at scale 1.5
  // lands 96 right of the area's corner.
  if (layout.placed || layout.region_count > 0) {
    return {area.x + static_cast<i32>(std::lround((x - column_width) * layout.scale)),
            area.y + static_cast<i32>(std::lround((y - bar_height) * layout.scale))};
  }
  const auto at = ui::display_layout::source_to_canvas(layout, x, y);
  const CanvasPoint on_picture = canvas_paint(runtime.layout, at.x, at.y);
  return {area.x + on_picture.x, area.y + on_picture.y};
}

}  // namespace zq::app
