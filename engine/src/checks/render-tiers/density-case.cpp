// A window at the display's own pixel density: the match is laid out in its points and drawn in its pixels.
#include <cmath>

#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/pixels/layer-scaling.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "checks/full-tier/full-tier-cases.h"
#include "checks/render-tiers/tier-cases.h"
#include "checks/render-tiers/tier-check.h"
#include "checks/synthetic-clicks.h"

namespace zq::app {
namespace {

// Builds a fresh layout from the window's size in points and compares six measures with the one in
// use. A layout made from pixels would be caught: at density 2, a window of 1280 by 800 points has
// 2560 by 1600 pixels.
void check_layout(const Runtime& runtime, MapSize points) {
  const auto measures = [](const ui::display_layout::MatchLayout& layout) {
    return std::tuple{layout.canvas_width,   layout.canvas_height,     layout.side_width,
                      layout.top_bar_height, layout.bottom_bar_height, layout.scale};
  };
  if (measures(runtime.layout) != measures(ui::display_layout::make_match_layout(points.width, points.height, 2)))
    fail_render_tiers("the match is not laid out in window points");
}

void check_replication(const TierCheck& check, const FramePicture& presented, i32 density) {
  const Runtime& runtime = check.runtime;
  // The standard frame has the layout's size, so it is enlarged to the display's pixels. The areas
  // below are multiplied by the density for the same reason.
  const FramePicture composed = enlarged(check.standard_frame(), static_cast<u32>(density));
  const Area pointer = pointer_square(runtime).times(density);
  const FrameComparison field = compare(presented, composed, battlefield_area(runtime).times(density), pointer),
                        all = compare(presented, composed, whole_area(composed), pointer);
  tell_render_tiers("zoom 1 at native density: battlefield most ", field.most, ", whole frame most ", all.most);
  const bool whole_chrome = runtime.layout.scale == std::floor(runtime.layout.scale);
  // The battlefield must match exactly and cover some pixels. The whole frame counts only when the
  // chrome's scale is whole, and may then differ by 1; at a scale of 1.5 the battlefield alone
  // decides.
  if (field.most || !field.pixels || (whole_chrome && all.most > 1)) {
    check.fail_with("density", presented, "composed", composed,
                    "zoom 1 at native density is not the composition enlarged by nearest replication");
  }
}

void check_pick(const TierCheck& check) {
  Runtime& runtime = check.runtime;
  const auto at = unit_on_canvas(runtime, check.unit);
  const SDL_FPoint frame{static_cast<f32>(at.x), static_cast<f32>(at.y)};
  SDL_FPoint window{};
  if (!SDL_RenderCoordinatesToWindow(runtime.sdl.renderer, frame.x, frame.y, &window.x, &window.y))
    fail_render_tiers(std::string{"SDL_RenderCoordinatesToWindow: "} + SDL_GetError());
  // Layout and window must share one unit: x 100 has to come back as 100, and not as 200 or 50.
  // The 0.01 allows for rounding in floats.
  if (std::abs(window.x - frame.x) > 0.01f || std::abs(window.y - frame.y) > 0.01f)
    fail_render_tiers("a layout pixel is not a window point at native density");
  // The pointer is sent to where the unit is drawn, and the unit found there must be that same
  // one. This ties drawing and picking together, as an error in either would part them.
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, {at.x, at.y});
  if (pointer_state(runtime).cursor_unit != check.unit)
    fail_render_tiers("the unit under the pointer at native density is not the one drawn there");
  tell_render_tiers(
      "at native density the match is laid out in window points, read back at the display's size, and picks the unit "
      "drawn under the pointer");
}

}  // namespace

void check_native_density(const TierCheck& check) {
  Runtime& runtime = check.runtime;
  if (!native_density_window(runtime.sdl.window))
    fail_render_tiers("native density was asked for, but the window did not open at it");
  MapSize points, pixels;
  if (!SDL_GetWindowSize(runtime.sdl.window, &points.width, &points.height) ||
      !SDL_GetWindowSizeInPixels(runtime.sdl.window, &pixels.width, &pixels.height)) {
    fail_render_tiers(std::string{"SDL window size: "} + SDL_GetError());
  }
  // Comes before any drawing, as the later checks take their areas from this layout.
  check_layout(runtime, points);

  // The pointer is parked and the zoom set before the frame is taken. The painter and the scaling
  // are looked at only after it, so that they belong to this frame.
  park_pointer(runtime);
  check.set_zoom(1);
  const FramePicture presented = check.card_frame();
  if (flat_painter(runtime) == FramePainter::processor)
    fail_render_tiers("the accelerated presentation stopped at native density");
  if (accelerated_output(runtime).world_scaling.kind != ScalingKind::at_zoom)
    fail_render_tiers("zoom 1 was split from the world layer at native density");
  if (static_cast<i32>(presented.width) != pixels.width || static_cast<i32>(presented.height) != pixels.height)
    fail_render_tiers("the read-back at native density is not the display's size");
  const f64 density = match_display_density(runtime.layout, runtime.sdl);
  tell_render_tiers("native density ", density, ", ", points.width, "x", points.height, " points on ", pixels.width,
                    "x", pixels.height, " pixels");
  // The lower bound keeps out 0, which equals its own floor but can't serve as an enlargement
  // factor. A density of 2 is whole, and 1.25 is not.
  const bool whole = density >= 1 && density == std::floor(density);
  if (whole) {
    check_replication(check, presented, static_cast<i32>(density));
  } else {
    // A fractional density is reported and not failed. Replication can't be tested then, but
    // picking still is.
    tell_render_tiers("the density is not a whole number; the frame is drawn by the chrome's filter");
  }
  check_pick(check);
  // The cast would cut 1.5 down to 1, so the full check runs only at a whole density.
  if (check.full_run && whole) check_full_density(check, static_cast<u32>(density));
}

}  // namespace zq::app
