// A skirmish of the fixture game in the metal view, in a small window that nobody sees.
#pragma once

#include <cstdlib>

#include "app/core/options/options.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/state.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match-mouse.h"
#include "app/match/setup/match-content.h"
#include "app/output-window.h"
#include "render/scene/quality.h"
#include "render/scene/terrain.h"
#include "sim/match-runtime/land/sight.h"

namespace zq::app {

// `draw` builds the scene and is cheap. Only `picture` renders it.
struct MetalMatch : MatchMouse {
  test::HiddenWindow window;
  std::vector<const char*> variables;
  // Read before the constructor's body chooses the low preset, so the destructor can put back what
  // was there.
  kry::render::QualityPreset preset_before = kry::render::quality_preset();

  explicit MetalMatch(const char* video_driver = "dummy") : window{640, 480, video_driver} {
    set_variable("KRY_RENDERER", "native");
    kry::render::select_quality_preset(kry::render::QualityPreset::low);
    runtime->sdl.window = window.window;
    runtime->sdl.renderer = window.renderer;
    // The window and the renderer belong to `window`, and the runtime must not destroy them.
    runtime->sdl.borrowed = true;
    runtime->options.visuals_dir = test::program_folder() / "fixture-visuals";
    apply_output_mode(*runtime);
    center_camera_on_unit(*runtime, commander);
  }
  ~MetalMatch() override {
    // The runtime lives in the base class and would otherwise outlast `window`, whose renderer it
    // uses. It goes first, while the window and the variables still stand.
    runtime.reset();
    for (const char* name : variables) unsetenv(name);
    // After the loop, which also unsets this name. The other way round, later tests would run
    // without a renderer chosen.
    setenv("KRY_RENDERER", "classic", 1);
    kry::render::select_quality_preset(preset_before);
  }

  // Keeps the pointer to the name until the fixture is destroyed, so pass a literal. The value may
  // be short-lived, as `setenv` copies it.
  void set_variable(const char* name, const char* value) {
    variables.push_back(name);
    setenv(name, value, 1);
  }
  MetalState& state() { return *metal_state(*runtime); }
  void draw() { render_match_surface(*runtime); }
  present::world_renderer::Surface picture() {
    present::world_renderer::Surface frame;
    capture_metal_frame(*runtime, frame);
    return frame;
  }

  void reveal_map() {
    // Clears the two lowest bits of the rules. The buffers were filled under the old ones and have
    // to be made anew.
    world().sight_rules &= static_cast<u8>(~3);
    reset_sight_buffers(*runtime->match, true);
  }
  kry::render::Vec3 place_of(u16 number) {
    const Unit& shown = world().units[number];
    return scene_point({shown.x, shown.y, shown.z});
  }
  // So many map pixels from the commander.
  u16 spawn(const char* type, u8 player, i32 dx, i32 dz, bool finished = true) {
    // Whole map pixels to 16 fraction bits: 60 becomes 3932160. The height comes as a whole number
    // and is shifted to match.
    const i32 x = unit().x + dx * 65536, z = unit().z + dz * 65536;
    const u16 kind = sim::unit_spawn::find_type_index(match_content(*runtime).type_names, type);
    const auto* slot = runtime->match->create(
        {player, kind, {x, runtime->match->sample_terrain_height(x, z) << 16, z}, static_cast<u8>(finished)});
    // A test would go wrong later and less clearly with a number that stands for no unit.
    if (!slot) throw std::runtime_error(std::string{"no place for "} + type);
    return slot->legacy.index;
  }
  // Where a scene point appears through the present camera, in map pixels. The mouse helpers take
  // the same kind of point, so the result can be clicked directly.
  MapPoint shown_at(kry::render::Vec3 point) {
    const FixedVec3 fixed{trunc_i32(point.x * 65536), trunc_i32(point.y * 65536), trunc_i32(point.z * 65536)};
    const auto at = metal_project_point(*runtime, live_viewport(*runtime, view_camera(*runtime)), fixed);
    return {at.x, at.y};
  }
  // Copies, so that they can be compared with what a later `draw` puts into the scene.
  std::vector<kry::render::Instance> instances_of(u16 number) {
    std::vector<kry::render::Instance> found = state().scene.instances;
    std::erase_if(found, [&](const auto& instance) { return instance.pick_id != number; });
    return found;
  }

  // Left Alt goes with every press. `more` adds to it and does not replace it.
  void press(SDL_Keycode code, int times = 1, SDL_Keymod more = SDL_KMOD_NONE) {
    for (int i = 0; i < times; ++i) key(code, SDL_SCANCODE_UNKNOWN, SDL_KMOD_LALT | more);
  }
};

}  // namespace zq::app
