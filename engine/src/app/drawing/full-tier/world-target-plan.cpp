/*
 * Chooses the size of the supersampled target, and which part of it lands where on the view; below
 * zoom 1 an atlas level is drawn first and then reduced.
 */
#include "app/drawing/full-tier/world-target-plan.h"

#include <algorithm>
#include <cmath>

namespace zq::app::full_supersampling {

u32 target_side(u32 pixels) { return (pixels + 11) / 12 * 12; }

f32 texel_scale_of(f32 zoom) { return zoom < 0.25f ? 0.25f : zoom < 0.5f ? 0.5f : 1.0f; }

WorldTargetPlan plan_world_target(f32 zoom, u32 factor, u32 width, u32 height) {
  const auto rect = [](u32 w, u32 h) { return card::Rect{0, 0, static_cast<i32>(w), static_cast<i32>(h)}; };
  // Written as a negation so that a NaN zoom also ends here, with a plan that uses no target.
  if (!(zoom > 0) || factor < 2 || !width || !height)
    return {1, width, height, zoom, 1, rect(width, height), rect(width, height)};

  WorldTargetPlan plan{factor, target_side(width), target_side(height), zoom};
  if (zoom >= 1) {
    plan.source_part = rect(plan.width * factor, plan.height * factor);
    plan.destination = rect(plan.width, plan.height);
    return plan;
  }
  plan.two_level = true;
  plan.level_zoom = texel_scale_of(zoom);
  plan.drawing_zoom = plan.level_zoom / static_cast<f32>(factor);
  const f64 texels_to_pixel = f64{plan.level_zoom} / zoom;
  // Rounded up to whole fours within the target: width 1201 at zoom 0.5 and factor 2 needs 2402
  // texels, takes 2404, and covers 1202 pixels.
  const auto texels = [&](u32 pixels, u32 side) {
    return static_cast<u32>(std::min<f64>(std::ceil(pixels * texels_to_pixel / 4) * 4, side * factor));
  };
  const auto pixels = [&](i32 count) { return static_cast<u32>(std::ceil(count / texels_to_pixel)); };
  plan.source_part = rect(texels(width, plan.width), texels(height, plan.height));
  plan.destination = rect(pixels(plan.source_part.w), pixels(plan.source_part.h));
  return plan;
}

}  // namespace zq::app::full_supersampling
