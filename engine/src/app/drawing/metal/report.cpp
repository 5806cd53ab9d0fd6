// What local control tells other programs of the metal view.
#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/state.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "control/documents.h"

namespace zq::app {

// Without a live state the report holds only "active" and "disabled", so a reader must look at
// "active" before expecting any other key.
formats::zqscript::Node native_presentation_state(Runtime& runtime) {
  auto report = local_control::object();
  const auto flag = [&](const char* key, bool value) {
    local_control::put(report, key, local_control::boolean(value));
  };
  const auto text = [&](const char* key, const std::string& value) {
    local_control::put(report, key, local_control::string(value));
  };
  // The cast to an integer would cut off fractions, which is why times and pointer positions are
  // rounded before they come here.
  const auto count = [&](const char* key, auto value) {
    local_control::put(report, key, local_control::integer(static_cast<i64>(value)));
  };
  const MetalState* state = live_metal_state(runtime);
  flag("active", state);
  // Reads the runtime's own record instead of the live state, so it can still be told when there
  // is none; a refused view counts as disabled too.
  flag("disabled", runtime.metal_view && (runtime.metal_view->disabled || runtime.metal_view->refused));
  if (!state) return report;

  const kry::render::RenderStatistics& statistics = state->renderer->statistics();
  const platform::job_pool::Pool* pool = draw_pool(runtime);
  text("backend", "d3d11");
  text("device", statistics.device_name);
  // One is added to what the pool has started: 3 gives 4, and without a pool the answer is 1.
  count("drawing_threads", pool ? pool->started() + 1 : 1);
  // Milliseconds become whole microseconds: 1.25 is reported as 1250.
  count("encode_us", std::llround(statistics.encode_ms * 1000));
  count("target_allocations", statistics.target_allocations);
  count("instanced_draws", statistics.instanced_draws);
  count("instanced_instances", statistics.instanced_instances);
  count("cached_terrain_draws", statistics.cached_terrain_draws);

  const kry::render::Scene& scene = state->scene;
  const FrameTarget& target = state->target;
  flag("presented", target.presented);
  flag("physical_materials", scene.physical);
  flag("shading", scene.lighting);
  flag("coarse_terrain_blending", scene.cached_terrain_blend);
  flag("atmosphere", scene.atmosphere);
  count("minimum_mesh_lod", minimum_native_lod());
  flag("shared_compositor", target.compositor_is_d3d11);
  flag("nearest_upscale", target.nearest_upscale);
  count("completed_3d_frames", target.completed_frames);
  count("readback_busy_presents", target.busy_presents);
  flag("readback_pending", target.transfer_pending);
  // The same conversion as for the encoding time, here for the transfer of the frame.
  count("readback_us", std::llround(target.transfer_ms * 1000));
  count("frame_width", target.scene_width);
  count("frame_height", target.scene_height);

  flag("replacement_units", state->materials.unit_visual_pack.has_value());
  count("declared_units", state->counters.declared_loaded_types);
  count("catalog_units", state->counters.loaded_types);
  // Counts the unit names that have ever been bound. Releasing an unused binding does not take its
  // name out, so this is not the number of bindings now held.
  count("bound_units", state->visuals.announced_units.size());
  flag("photographic_environment", scene.photographic_environment != nullptr);
  // False also when the scene has no terrain material at all.
  flag("layered_terrain", scene.terrain_material && scene.terrain_material->terrain_layers);
  count("draws", statistics.draws);
  count("triangles", statistics.triangles);

  // Rounded to the nearest whole number, so 99.6 is reported as 100.
  count("pointer_x", std::lround(runtime.state.pointer_x));
  count("pointer_y", std::lround(runtime.state.pointer_y));
  count("hovered_unit_id", pointer_state(runtime).cursor_unit);
  count("selected_unit_id", pointer_state(runtime).primary_unit);
  return report;
}

}  // namespace zq::app
