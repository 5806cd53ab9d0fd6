// A frame of the metal view begins: the state is built where it is missing, and brought up to the match.
#include <algorithm>
#include <iostream>

#include "app/core/clocks/loading-phase.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/combat-cameras.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/scene/capture.h"
#include "app/drawing/metal/state.h"
#include "app/drawing/output/match-fog.h"
#include "app/drawing/scene/match-models.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/camera/match-camera.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "base/float-precision.h"
#include "base/measures.h"
#include "platform/environment.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/sight/match-knowledge.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace render = kry::render;

// Asked for every frame and creates nothing: a view that was never made counts as allowed, while
// one that is disabled, refused or set to flat drawings stays off.
bool metal_view_wanted(Runtime& runtime) {
  const MetalViewState* view = runtime.metal_view.get();
  if (view && (view->disabled || view->refused || view->flat_drawings)) return false;
  return !runtime.options.headless_check && !runtime.director && runtime.sdl.renderer && runtime.match &&
         selected_map(runtime).terrain && platform::environment_value("KRY_RENDERER") != "classic";
}

// On SDL's Direct3D device the renderer belongs to this state and goes with it. With a device of
// its own it is kept in the view, so the next state can take it over instead of starting another.
void create_renderer(MetalViewState& view, MetalState& state, SDL_Renderer* compositor) {
  const LoadingPhase phase{"renderer.create"};
  const char* name = SDL_GetRendererName(compositor);
  state.target.compositor = compositor;
  state.target.compositor_is_d3d11 = name && std::string_view{name} == "direct3d11";
  void* device = nullptr;
  if (state.target.compositor_is_d3d11) {
    device = SDL_GetPointerProperty(SDL_GetRendererProperties(compositor), "SDL.renderer.d3d11.device", nullptr);
    if (!device) throw std::runtime_error("The SDL Direct3D compositor did not expose its device");
  }
  std::shared_ptr<render::Renderer>& renderer = device ? state.renderer : view.renderer;
  // Since the last match a machine that slept may have lost the device.
  if (std::string ignored; renderer && !renderer->wait_idle(ignored)) renderer.reset();
  if (!renderer) renderer = std::make_shared<render::Renderer>(device);
  // Comes before the validity check, so the setting is restored even when the renderer failed to
  // start.
  base::float_precision::restore_program_float_control();  // a driver that starts may change it
  if (!renderer->valid()) throw std::runtime_error(renderer->initialization_error());
  state.renderer = renderer;
}

// Without a pack it reports nothing and leaves the counters alone. With 40 loaded types, 35 of
// them in the pack, it says that 5 retain their original geometry.
void report_unit_catalog(MetalState& state, std::span<const std::string> loaded, std::span<const std::string> session) {
  const auto& pack = state.materials.unit_visual_pack;
  if (!pack) return;
  const LoadingPhase phase{"unit-visuals.catalog.report"};
  const auto declared = [&](std::span<const std::string> names) {
    return static_cast<u64>(std::ranges::count_if(names, [&](const std::string& name) { return pack->has(name); }));
  };
  CaptureCounters& count = state.counters;
  count.loaded_types = loaded.size();
  count.declared_loaded_types = declared(loaded);
  count.session_types = session.size();
  count.declared_session_types = declared(session);
  std::cout << "unit replacement catalog: " << count.declared_loaded_types << " of " << count.loaded_types
            << " loaded unit types declared; session " << count.declared_session_types << " of " << count.session_types
            << "; " << pack->unit_keys().size() << " pack entries; " << count.loaded_types - count.declared_loaded_types
            << " loaded unit types retain original geometry" << std::endl;
}

// For the same match only its palette has changed, and the player keeps the place.
MetalState& build_state(Runtime& runtime) {
  // The camera is copied out first because the reset destroys the state that holds it. Resetting
  // before the new state is made also keeps the two from holding device resources side by side.
  // The new state is held from its first moment, so a step that throws leaves it half built for
  // the caller to deal with.
  std::unique_ptr<MetalState>& held = runtime.metal_view.make().state;
  MainCamera view;
  if (held && held->match == runtime.match.get()) {
    view.camera = held->view.camera;
    view.map_tilted = held->view.map_tilted;  // else a tilted camera would pass for the ground's
    view.saved_map_view = held->view.saved_map_view;
  }
  held.reset();
  MetalState& state = *(held = std::make_unique<MetalState>());
  state.match = runtime.match.get();
  // `prepare` compares this with the current palette; a difference brings it back here.
  state.palette = match_models(runtime).palette_bytes;
  state.view = view;
  create_renderer(*runtime.metal_view, state, runtime.sdl.renderer);
  prepare_materials(state, runtime.options.visuals_dir, selected_map(runtime).name);
  // The first type name is skipped. An empty list needs the guard, since a subspan from 1 would
  // start beyond its end.
  const MatchContent& content = match_content(runtime);
  report_unit_catalog(state, content.available_units,
                      std::span{content.type_names}.subspan(content.type_names.empty() ? 0 : 1));
  build_metal_world(runtime, state);
  return state;
}

void update_camera(Runtime& runtime, MainCamera& view) {
  if (view.on_ground() && view.saved_map_view) {
    SavedMapView& map = *view.saved_map_view;
    hold_map_view(runtime, map);
    // This can end the tracking but not start it again. It has to run while the player is on the
    // ground, or the saved view would follow a newcomer with the same number once the map returns.
    map.tracking &= match_unit_present(runtime, map.tracked_unit);  // before another one takes its number
  }
  // Set ahead of the refresh, so that the map camera is worked out for the present shape of the
  // battlefield.
  view.camera.aspect = battlefield_aspect(runtime.layout);
  refresh_metal_map_camera(runtime);
  view.changed();
}

void update_clock(const Runtime& runtime, MetalState& state) {
  constexpr f64 sky_period = 4096;  // seconds; a float stays exact enough below it
  const i32 tick = runtime.match->world.game_tick;
  state.scene.tick = static_cast<u64>(tick);
  // The picture lies between the previous tick and this one: tick 31 with alpha 0.5 is drawn at
  // 30.5 ticks. At tick 0 the sum is negative until it is held at zero.
  state.models.clock = std::max(0.0, (tick - 1 + f64{runtime.state.tick_alpha}) / ticks_a_second);
  // The sky starts over after each period, so a clock of 5000 seconds gives 904.
  state.scene.sky_time = static_cast<f32>(std::fmod(state.models.clock, sky_period));
}

// Gives each cell one of three levels. Unexplored wins over covered, and a rule that is switched
// off counts as fulfilled: without mapping, an uncovered cell is still remembered; without line of
// sight, an explored one is seen.
void update_fog(Runtime& runtime, MetalState& state) {
  constexpr u8 unexplored = 0, remembered = 100, seen = 255;
  const auto& grid = runtime.match->knowledge->sight_grid;
  const std::span<const u16> coverage = player_coverage(*runtime.match, state.view_player);
  const auto rules = match_fog_options(runtime);
  // Each player has one bit in a cell's mask: player 3 tests the value 8. The remainder keeps the
  // shift below 16.
  const u32 bit = 1u << (state.view_player % 16);
  render::Scene& scene = state.scene;
  // A negative size becomes zero before the cast, which would otherwise turn it into a huge count.
  scene.visibility_width = static_cast<u32>(std::max(grid.width, 0));
  scene.visibility_height = static_cast<u32>(std::max(grid.height, 0));
  scene.visibility_cell_size = 32;
  scene.visibility.resize(std::size_t{scene.visibility_width} * scene.visibility_height);
  for (std::size_t cell = 0; cell < scene.visibility.size(); ++cell) {
    // The arrays may be shorter than the grid. Cells beyond them count as unmapped or uncovered,
    // as long as the rule in question is on.
    const bool explored = !rules.mapping || (cell < grid.mapped.size() && (grid.mapped[cell] & bit));
    const bool covered = !rules.line_of_sight || (cell < coverage.size() && coverage[cell]);
    scene.visibility[cell] = !explored ? unexplored : covered ? seen : remembered;
  }
}

// Brings the state up to the match in a fixed order: the player before the fog that depends on it,
// camera and clock before the combat cameras are directed. The state is rebuilt when there is
// none, or when the match or the palette is another.
void prepare(Runtime& runtime) {
  MetalState* known = metal_state(runtime);
  const bool fresh =
      !known || known->match != runtime.match.get() || known->palette != match_models(runtime).palette_bytes;
  const LoadingPhase phase{"native-scene.first-prepare", fresh};
  MetalState& state = fresh ? build_state(runtime) : *known;
  ++state.frame_counter;
  state.view_player = runtime.match->world.viewing_player;
  // The scene lives on between frames, so the instances of the last one must go or they would pile
  // up.
  state.scene.instances.clear();
  state.vfx.begin_frame();
  update_camera(runtime, state.view);
  update_clock(runtime, state);
  update_fog(runtime, state);
  prepare_cinematic_panel(runtime, state);
  direct_combat_cameras(runtime, state);
}

}  // namespace

// A failure does not stop the game: the classic drawing takes over. The exception is a unit visual
// failure in an unattended run, which is passed on after the state is released.
void prepare_metal_frame(Runtime& runtime) {
  if (!metal_view_wanted(runtime)) return;
  try {
    prepare(runtime);
  } catch (const UnitVisualFailure& refusal) {
    if (!runtime.options.unattended) return fall_back_to_classic(runtime, "3D renderer", refusal);
    release_metal_state(runtime);  // it may be half built
    throw;
  } catch (const std::exception& error) {
    fall_back_to_classic(runtime, "3D renderer", error);
  }
}

// Does nothing without a live state, as after a fall back during preparation. Unlike there, an
// unattended run passes on every standard exception, not just those of unit visuals.
void capture_metal_scene(Runtime& runtime) {
  MetalState* state = live_metal_state(runtime);
  if (!state) return;
  try {
    capture_scene(runtime, *state);
  } catch (const std::exception& error) {
    if (runtime.options.unattended) throw;
    fall_back_to_classic(runtime, "3D renderer", error);
  }
}

}  // namespace zq::app
