// The program as most tests want it: on the fixture game, without sound or window, always from the same seed.
#pragma once

#include <gtest/gtest.h>

#include <memory>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "assets/store/asset-store.h"
#include "support/places.h"

namespace zq::app {

struct QuietProgram {
  test::TemporaryFolder folder;
  AssetStore assets{test::program_folder() / "Content", 10'000};
  Options options;  // a test changes them before it calls `start`
  std::unique_ptr<Runtime> runtime;

  QuietProgram() {
    assets.discover("", {});
    options.game_dir = test::program_folder() / "Content";
    options.preferences_file = folder / "preferences.conf";
    options.mute = options.unattended = options.fixed_clock = true;
    options.seed = 1;
  }
  // Ends the program that ran before, if any. A window must outlive the program: reset `runtime` before it goes.
  Runtime& start(SDL_Window* window = nullptr, SDL_Renderer* renderer = nullptr, RendererHost* host = nullptr) {
    runtime.reset();
    runtime = std::make_unique<Runtime>(options, assets, Extension{}, window, renderer, host);
    return *runtime;
  }
};

}  // namespace zq::app
