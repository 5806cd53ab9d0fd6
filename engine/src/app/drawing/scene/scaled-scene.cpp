/*
 * Chooses the scale the battlefield's scene is drawn at and brings the finished scene to the size
 * it shows at. The scaling picked by world_scaling must be the one the scene was drawn with when
 * it reaches resample_scene, which averages pixels for a reduced scene and takes the nearest one
 * otherwise. Both ways read the scene's picture and write the battlefield's, so the scene has to
 * be complete first. Two further entry points draw the match again, under a given scale or as a
 * flat picture, with the changed state put back afterwards.
 */
#include "app/drawing/scene/scaled-scene.h"

#include <stdexcept>
#include <string>

#include "app/core/clocks/frame-clock.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/full-tier/full-tier.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/megamap/megamap.h"
#include "app/match/view/match-pictures.h"
#include "base/scoped-value.h"

namespace zq::app {
namespace {

namespace world = present::world_renderer;
using base::ScopedValue;

// Resizes before taking the pointer, because a resize may move the pixels. Three bytes go to a
// pixel, so 800 by 600 needs 1,440,000; the last field of the target counts pixels, not bytes.
world::RgbTarget sized_battlefield(Runtime& runtime) {
  world::Surface& picture = match_pictures(runtime).battlefield;
  const MapSize size = battlefield_size(runtime.layout);
  picture.width = static_cast<u32>(size.width);
  picture.height = static_cast<u32>(size.height);
  picture.pixels.resize(std::size_t{picture.width} * picture.height * 3);
  return {picture.pixels.data(), picture.width, picture.height, picture.width};
}

world::RgbSource drawn_scene(Runtime& runtime) {
  const world::Surface& scene = match_pictures(runtime).scene;
  return {scene.pixels.data(), scene.width, scene.height, scene.width};
}

}  // namespace

WorldScaling world_scaling(Runtime& runtime) {
  const f32 zoom = match_camera(runtime).zoom;
  const MapSize size = battlefield_size(runtime.layout);
  const FramePainter painter = frame_painter(runtime);
  // The metal view is asked about first and gets no fixed scale, so one set by
  // render_match_surface_at has no effect while it paints.
  if (painter == FramePainter::metal_view) return world_scaling(zoom, size.width, size.height, std::nullopt);
  const std::optional<f32> fixed = match_pictures(runtime).scene_scale;
  // The ladder's smoothing and reach count only for a match on screen that processor and card
  // paint together, without the megamap and without a fixed scale. Everything else gets the plain
  // scaling.
  if (fixed || painter != FramePainter::processor_and_card || runtime.state.screen != Screen::match ||
      megamap_shown(runtime)) {
    return world_scaling(zoom, size.width, size.height, fixed);
  }
  const render_policy::LadderState& rung = accelerated_output(runtime).ladder;
  return accelerated_world_scaling(zoom, size.width, size.height, render_policy::SceneBudget{rung.smoothing},
                                   rung.reach);
}

void resample_scene(Runtime& runtime, const WorldScaling& scaling) {
  if (scaling.kind == ScalingKind::reduced) return area_filter_scene(runtime, scaling);
  // The factor is what is left to do after drawing: a scene drawn at 1 under a zoom of 1.5 is
  // enlarged by 1.5.
  const world::AreaError error =
      world::resample_nearest_rgb24(drawn_scene(runtime), match_camera(runtime).zoom / scaling.draw_scale,
                                    sized_battlefield(runtime), draw_pool(runtime));
  if (error != world::AreaError::none)
    throw std::runtime_error(std::string{"cannot resample the battlefield's scene: "} + area_error_text(error));
  // This copies the pixels, so later drawing on the battlefield's picture leaves the reference as
  // it was.
  if (scaling.kind == ScalingKind::magnified)
    accelerated_output(runtime).world_reference = match_pictures(runtime).battlefield.pixels;
}

void area_filter_scene(Runtime& runtime, const WorldScaling& scaling) {
  AcceleratedOutput& output = accelerated_output(runtime);
  const world::RgbTarget picture = sized_battlefield(runtime);
  const auto ratio = static_cast<u32>(area_scale(match_camera(runtime).zoom, scaling.draw_scale));
  const auto phase_x = static_cast<u32>(area_phase(output.scene_phase.x, scaling.draw_scale, ratio)),
             phase_y = static_cast<u32>(area_phase(output.scene_phase.y, scaling.draw_scale, ratio));
  world::AreaPlan& plan = output.area_plan;
  // The plan is kept between frames and made anew only when ratio, picture size or phase differ. A
  // camera move that leaves both phases alone reuses it.
  const bool planned = plan.scale == ratio && plan.picture_width == picture.width &&
                       plan.picture_height == picture.height && plan.phase_x == phase_x && plan.phase_y == phase_y;
  if (!planned &&
      plan_area_filter(plan, ratio, picture.width, picture.height, phase_x, phase_y) != world::AreaError::none) {
    throw std::runtime_error("cannot weigh the area pass of the battlefield's scene");
  }
  if (area_filter_rgb24(plan, drawn_scene(runtime), picture, draw_pool(runtime)) != world::AreaError::none)
    throw std::runtime_error("cannot reduce the battlefield's scene by the area pass");
}

void render_match_surface_at(Runtime& runtime, std::optional<f32> scene_scale) {
  // Holds only for this one drawing; the earlier scale returns even when the drawing throws.
  const ScopedValue scale{match_pictures(runtime).scene_scale, scene_scale};
  render_match_surface(runtime);
}

void ensure_screen_world(Runtime& runtime) {
  AcceleratedOutput& output = accelerated_output(runtime);
  if (!runtime.match || runtime.state.screen != Screen::match) return;
  if (!output.world_scaling.glides() && !full_frame_drawn(runtime)) return;
  const FlatDrawing flat{runtime};
  // Nothing of this drawing is to show in the next frame.
  FrameClock& clock = frame_clock(runtime);
  const ScopedValue suspended{output.suspended, true};
  // Uses the moment between ticks at which the last frame was drawn, not the current one, so units
  // stand where that frame showed them.
  const ScopedValue alpha{runtime.state.tick_alpha, output.drawn_alpha};
  const ScopedValue offset{match_camera(runtime).offset, ViewOffset{}};
  // The clock's counts are zeroed for this drawing and restored after it: if units_drawn was 120
  // before, it is 120 again afterwards, whatever was drawn here.
  const ScopedValue eases{clock.pending_eases, std::optional<u32>{0}};
  const ScopedValue drawn{clock.units_drawn, 0u}, between{clock.units_between_ticks, 0u};
  render_match_surface(runtime);
}

}  // namespace zq::app
