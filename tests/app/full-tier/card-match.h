// A match of the fixture game in a window whose battlefield the renderer draws.
#pragma once

#include <gtest/gtest.h>

#include <fstream>

#include "../output-window.h"
#include "../quiet-program.h"
#include "app/core/options/options.h"
#include "app/drawing/accelerated/render-tier.h"
#include "app/drawing/full-tier/full-presentation.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/render.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera/match-camera.h"
#include "checks/benchmark/combat-armies.h"
#include "checks/headless/headless-match.h"
#include "sim/match-runtime/match.h"
#include "support/places.h"

namespace zq::app {

// Sets a skirmish going on the full tier, then lets a test step the battle and capture frames of
// it. The members are destroyed before the base classes, which is why the destructor has an order
// of its own.
struct CardMatch : testing::Test, QuietProgram {
  using Picture = present::world_renderer::Surface;
  using Tier = render_policy::HardwareAcceleration;

  test::HiddenWindow hidden;
  RendererHost host;

  explicit CardMatch(int width = 640, int height = 480, const char* video = "dummy") : hidden{width, height, video} {
    // The temporary stream closes at the end of the statement, so the file is complete before
    // anything below can read it.
    std::ofstream{*options.preferences_file} << "zaqmire-preferences 1\n\"Brunmark|SkirmishMap\" \"knoll\"\n";
    options.hardware_acceleration = Tier::full;
    options.force_capable = true;
    // A window takes only one SDL renderer, so the hidden window's own has to go before the host
    // creates another. The null left behind keeps the old pointer from being used again.
    SDL_DestroyRenderer(std::exchange(hidden.renderer, nullptr));
    // The hint holds for the whole process, so it is set around this one creation and reset at
    // once.
    if (video != std::string_view{"dummy"}) SDL_SetHint(SDL_HINT_RENDER_DRIVER, "opengl");
    host.create(hidden.window);
    SDL_ResetHint(SDL_HINT_RENDER_DRIVER);
    host.decide_start_tier({.option = Tier::full, .force_capable = true});
    start(hidden.window, host.renderer.get(), &host);
    update_render_tier(*runtime);
    start_benchmark_skirmish(*runtime);
  }
  ~CardMatch() override {
    // The runtime was started with the host's renderer and must go first, while host and window
    // still exist.
    runtime.reset();
    host.destroy();
  }

  World& world() { return runtime->match->world; }
  WorldView& view() { return *runtime->view; }
  FullPresentationState& full() { return full_state(*runtime); }

  void fight(u64 units, int ticks) {
    spawn_combat_armies(*runtime, units);
    for (int i = 0; i < ticks; ++i) step_match_simulation(*runtime);
  }

  Picture frame(Tier tier = Tier::full) {
    Picture shown;
    runtime->options.hardware_acceleration = tier;
    // The target is a local, so the pointer is taken back before returning. The tier, however,
    // stays in the options for later frames.
    output_layers(*runtime).capture_target = &shown;
    render(*runtime);
    output_layers(*runtime).capture_target = nullptr;
    return shown;
  }
};

}  // namespace zq::app
