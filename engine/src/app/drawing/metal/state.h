// The metal view's state: all that it keeps between the frames of one match. Main thread only.
#pragma once

#include <memory>
#include <stdexcept>

#include "app/core/runtime/record.h"
#include "app/drawing/metal/draw-watcher.h"
#include "app/drawing/metal/frame-target.h"
#include "app/drawing/metal/main-camera.h"
#include "app/drawing/metal/scene/bindings.h"
#include "app/drawing/metal/scene/capture-counters.h"
#include "app/drawing/metal/scene/flat-shapes.h"
#include "app/drawing/metal/scene/materials.h"
#include "app/drawing/metal/scene/models.h"
#include "app/drawing/metal/world.h"
#include "render/device/renderer.h"
#include "render/visuals/effects.h"
#include "render/visuals/projectiles.h"
#include "render/visuals/scenery.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

class Runtime;

// Each in the header of its feature, and made on first use.
struct CombatCameras;
struct Wreckage;

// Data for the metal view is refused: a pack, a profile or a setting.
struct UnitVisualFailure : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// Members go from the last to the first: the renderer outlives all that it has drawn or that draws beside it.
struct MetalState {
  MetalState() = default;
  MetalState(const MetalState&) = delete;
  MetalState& operator=(const MetalState&) = delete;
  ~MetalState();

  sim::match_runtime::Match* match = nullptr;
  present::world_renderer::PaletteBytes palette{};
  u8 view_player = 0;
  u64 frame_counter = 0;  // of prepared frames

  std::shared_ptr<kry::render::Renderer> renderer;
  MetalWorld world;
  kry::render::Scene scene;
  MainCamera view;

  kry::render::CinematicVfx vfx;
  kry::render::SceneryVisuals scenery;
  kry::render::ProjectileVisuals projectiles;
  CaptureCounters counters;
  DrawWatcher* motion_recorder = nullptr;  // of the scene that was captured last

  Record<CombatCameras> combat;
  bool panel_live = false;  // the panel of the combat cameras is visible and not paused

  MetalMaterials materials;
  VisualBindings visuals;
  FrameTarget target;
  ModelCaches models;
  FlatShapes flat_shapes;
  Record<Wreckage> wreckage;
};

// What the program keeps of the metal view through all its matches.
struct MetalViewState {
  // Goes from match to match, with the programs that it has translated. Null where it draws on the compositor's device.
  std::shared_ptr<kry::render::Renderer> renderer;
  std::unique_ptr<MetalState> state;
  bool disabled = false;  // after a failure, for the rest of the run
  bool refused = false;   // after a `UnitVisualFailure`, for the rest of the match
  DrawWatcher* watcher = nullptr;
  u32 flat_drawings = 0;        // see `FlatDrawing`
  bool pointer_shared = false;  // with the panel of the combat cameras
};

MetalState* metal_state(const Runtime&);       // null while there is none
MetalState* live_metal_state(const Runtime&);  // null unless it draws this frame

void watch_metal_drawing(Runtime&, DrawWatcher* watcher);  // null before the watcher goes

// Says why on the error stream, after `step`, and leaves the rest of the run to the classic view. For refused data it
// is the rest of the match.
void fall_back_to_classic(Runtime&, const char* step, const std::exception& error);

bool in_sight(const kry::render::Scene& scene, kry::render::Vec3 point);  // by its visibility grid

unsigned minimum_native_lod();  // 0 to 2, by KRY_MESH_LOD; throws std::runtime_error for another value

constexpr kry::render::Vec3 scene_point(const FixedVec3& point) {
  return kry::render::from_fixed({point.x, point.y, point.z});
}

}  // namespace zq::app
