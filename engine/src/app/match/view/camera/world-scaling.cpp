/*
 * Chooses the scale and size of the scene in which the battlefield is drawn before it is brought
 * to the window, and does the sums for bringing it there. The scaling functions fall back to the
 * plain zoom where another scale can't be used or gains too little. The area functions serve
 * scenes drawn larger than they show, magnified_span those drawn smaller, and the offset functions
 * keep the part of a map pixel by which the view stands beyond its whole-pixel camera.
 */
#include "app/match/view/camera/world-scaling.h"

#include <algorithm>
#include <cmath>

namespace zq::app {
namespace {

// Even, with a pixel to spare on each side.
i32 scene_size(f64 factor, i32 size) {
  // A factor of 1.5 on 101 pixels gives 151.5, rounded up to 152, and 154 with the spare ones. An
  // odd sum gets one more.
  const i32 pixels = static_cast<i32>(std::ceil(factor * size)) + 2;
  return pixels + (pixels & 1);
}

}  // namespace

WorldScaling world_scaling(f32 zoom, i32 width, i32 height, std::optional<f32> fixed_scale) {
  // Written as a negation so that a scale which is not a number is refused as well.
  if (!fixed_scale || !(*fixed_scale > 0)) return {zoom, width, height};
  WorldScaling scaling{*fixed_scale, width, height, true, ScalingKind::fixed};
  if (zoom > 0 && zoom != *fixed_scale) {
    const f64 factor = static_cast<f64>(*fixed_scale) / zoom;
    scaling.scene_width = scene_size(factor, width);
    scaling.scene_height = scene_size(factor, height);
  }
  return scaling;
}

f32 accelerated_draw_scale(f32 zoom, i32 width, i32 height, render_policy::SceneBudget budget) {
  if (!(zoom > 0) || zoom >= 1 || budget == render_policy::SceneBudget::none) return zoom;
  const bool larger = budget == render_policy::SceneBudget::eight_million;
  const f64 pixels = larger ? 8'388'608 : 4'194'304;
  const f64 cap = std::min((larger ? 2.0 : 1.5) * zoom, 1.0);
  const f64 area = static_cast<f64>(std::max(width, 1)) * std::max(height, 1);
  // The scene grows by scale / zoom on each side, so the root of budget over window area is the
  // most that fits. At zoom 0.5 in 1920 by 1080 with four million pixels this is 0.5 * 1.42 =
  // 0.71, below the cap of 0.75.
  const f64 scale = std::min(zoom * std::sqrt(pixels / area), cap);
  return zoom > scale ? zoom : static_cast<f32>(std::min({2.0 * zoom, 1.0, scale}));
}

WorldScaling accelerated_world_scaling(f32 zoom, i32 width, i32 height, render_policy::SceneBudget budget,
                                       bool magnify) {
  const WorldScaling unscaled{zoom, width, height};
  if (!(zoom > 0) || zoom == 1) return unscaled;
  if (zoom > 1) {
    if (!magnify) return unscaled;
    // Drawn at scale 1 in a smaller scene: at zoom 2 a window 1920 wide needs 960 + 2 pixels.
    return {1, scene_size(1.0 / zoom, width), scene_size(1.0 / zoom, height), true, ScalingKind::magnified};
  }
  const f32 scale = accelerated_draw_scale(zoom, width, height, budget);
  if (scale <= zoom || zoom / scale > 0.9f) return unscaled;  // too little gained
  const f64 factor = static_cast<f64>(scale) / zoom;
  return {scale, scene_size(factor, width), scene_size(factor, height), true, ScalingKind::reduced};
}

f64 world_display_scale(const WorldScaling& scaling, f32 zoom, f64 value) {
  const bool magnified = scaling.kind == ScalingKind::magnified && scaling.draw_scale > 0;
  return magnified ? value * zoom / scaling.draw_scale : value;
}

SceneSize largest_magnified_scene(i32 width, i32 height) {
  const auto size = [](i32 pixels) {
    pixels = std::max(pixels, 0);
    return pixels + (pixels & 1) + 2;
  };
  return {size(width), size(height)};
}

// The share of a display pixel that one scene pixel covers: zoom 0.5 drawn at 0.75 gives 43691.
// The floor of 32768 fits a draw scale of at most twice the zoom.
i64 area_scale(f32 zoom, f32 draw_scale) {
  if (!(zoom > 0) || !(draw_scale > 0)) return 65536;
  const f64 scale = std::ceil(static_cast<f64>(zoom) / draw_scale * 65536);
  return static_cast<i64>(std::clamp(scale, 32768.0, 65536.0));
}

i64 area_phase(f64 offset, f32 draw_scale, u32 area) {
  if (!(offset > 0) || !(draw_scale > 0)) return 0;
  return std::min<i64>(area, std::llround(offset * draw_scale * area));
}

// For 100 display pixels at magnification 3, 34 source pixels cover 102. A phase of 0.5 shifts
// them left by 1.5, so a 35th is added, if the source has one, to fill the right edge.
MagnifiedSpan magnified_span(u32 display_pixels, f32 magnification, u32 source_units, f64 phase) {
  if (!(magnification > 0) || display_pixels == 0 || source_units == 0) return {};
  const u32 units =
      static_cast<u32>(std::min<f64>(source_units, std::ceil(static_cast<f64>(display_pixels) / magnification)));
  const f64 extent = static_cast<f64>(std::lround(static_cast<f64>(magnification) * units));
  const f64 part = std::clamp(phase, 0.0, 1.0);
  if (!(part > 0)) return {units, 0, extent};
  const u32 count = std::min(source_units, units + 1);
  return {count, -part * extent / units, count * extent / units};
}

f64 most_view_offset(i32 camera, i32 camera_limit) {
  return std::clamp(static_cast<f64>(camera_limit) - camera, 0.0, 1.0);
}

f64 view_offset_at(f64 position, i32 whole, f64 most) {
  return std::clamp(position - whole, 0.0, std::clamp(most, 0.0, 1.0));
}

f64 scrolled_view_offset(f64 offset, f64 delta, f64 fraction, i32 moved, f64 most) {
  f64 next = offset + delta - moved;
  if (delta != 0) {
    // Close the gap to the steps' own fraction over the steps until the next whole pixel.
    const f64 part = std::clamp(fraction, 0.0, 1.0);
    const f64 gap = delta > 0 ? part - offset : offset - (1 - part);
    if (gap > 0) {
      const f64 pace = std::abs(delta);
      // With offset 0.2, delta 0.25 and fraction 0.5 the gap of 0.3 is spread over two steps,
      // giving 0.2 + 0.25 + 0.15 = 0.6. The next step has fraction 0.75 and reaches the whole
      // pixel, so it closes the remaining 0.15 at once and ends at 0 when the camera moves by 1.
      const f64 steps = part + pace >= 1 ? 1 : std::max(std::ceil((1 - part) / pace), 2.0);
      next += delta > 0 ? gap / steps : -gap / steps;
    }
  }
  return std::clamp(next, 0.0, std::clamp(most, 0.0, 1.0));
}

}  // namespace zq::app
