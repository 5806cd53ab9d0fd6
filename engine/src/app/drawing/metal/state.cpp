/*
 * Finds, releases and guards the state that the metal view keeps on the runtime. Lookups answer
 * null while there is none. A failure first marks the view as refused or disabled, then releases
 * the state. Sight is read from the scene's visibility grid, and the minimum mesh detail from the
 * environment.
 */
#include "app/drawing/metal/state.h"

#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/frame-painter.h"
#include "platform/environment.h"

namespace zq::app {

MetalState::~MetalState() {
  // Runs before any member goes, so the renderer is still there. It may be shared and live on,
  // hence the cleared cache.
  release_target(target, renderer.get());
  if (renderer) renderer->clear_cache();
}

MetalState* metal_state(const Runtime& runtime) {
  const MetalViewState* view = runtime.metal_view.get();
  return view ? view->state.get() : nullptr;
}

MetalState* live_metal_state(const Runtime& runtime) {
  return frame_painter(runtime) == FramePainter::metal_view ? metal_state(runtime) : nullptr;
}

void release_metal_state(Runtime& runtime) {
  MetalState* state = metal_state(runtime);
  if (!state) return;
  // Reads the state's camera, so it must precede the reset.
  restore_map_view(runtime, state->view);
  runtime.metal_view->state.reset();
}

void watch_metal_drawing(Runtime& runtime, DrawWatcher* watcher) {
  runtime.metal_view.make().watcher = watcher;
  if (MetalState* state = metal_state(runtime)) {
    // Drops pointers to the previous watcher from a state that already exists.
    state->motion_recorder = nullptr;
    state->scene.draw_observer = nullptr;
  }
}

void fall_back_to_classic(Runtime& runtime, const char* step, const std::exception& error) {
  std::fprintf(stderr, "%s: %s; using classic presentation\n", step, error.what());
  MetalViewState& view = runtime.metal_view.make();
  (dynamic_cast<const UnitVisualFailure*>(&error) ? view.refused : view.disabled) = true;
  release_metal_state(runtime);
}

FlatDrawing::FlatDrawing(Runtime& runtime) : runtime_(runtime) { ++runtime_.metal_view.make().flat_drawings; }
FlatDrawing::~FlatDrawing() { --runtime_.metal_view.get()->flat_drawings; }

bool in_sight(const kry::render::Scene& scene, kry::render::Vec3 point) {
  constexpr u8 least_seen = 230;
  if (!scene.visibility_width) return true;
  const f32 column = point.x / scene.visibility_cell_size, row = point.z / scene.visibility_cell_size;
  // Negated so that NaN also counts as outside.
  if (!(column >= 0 && column < static_cast<f32>(scene.visibility_width)) ||
      !(row >= 0 && row < static_cast<f32>(scene.visibility_height)))
    return false;
  // With cells of 16 and a width of 10, the point x 40, z 20 lies in column 2, row 1: cell 12.
  const std::size_t cell = static_cast<std::size_t>(row) * scene.visibility_width + static_cast<std::size_t>(column);
  return cell < scene.visibility.size() && scene.visibility[cell] >= least_seen;
}

unsigned minimum_native_lod() {
  // Read once. If it throws, the next call tries again.
  static const unsigned level = [] {
    const std::string text = platform::environment_value("KRY_MESH_LOD").value_or("0");
    if (text != "0" && text != "1" && text != "2") throw std::runtime_error("Unsupported minimum mesh detail level");
    return static_cast<unsigned>(text[0] - '0');
  }();
  return level;
}

}  // namespace zq::app
