// The program with a window of 1920 x 1080 that nobody sees, drawn by SDL's software renderer.
#pragma once

#include <SDL3/SDL.h>

#include <memory>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "assets/store/asset-store.h"
#include "support/places.h"

namespace zq::bench {

// Sets up a program round an SDL window on the dummy video driver, for benchmarks to hold or
// derive from. SDL comes first, then the window, its renderer, and last the runtime, which is
// given both pointers. The destructor goes the other way round.
struct WindowedProgram {
  static constexpr int width = 1920, height = 1080;

  test::TemporaryFolder folder;
  AssetStore assets{test::program_folder() / "Content", 10'000};
  SDL_Window* window = nullptr;
  SDL_Renderer* renderer = nullptr;
  std::unique_ptr<app::Runtime> runtime;

  explicit WindowedProgram(const char* visuals_folder = nullptr) {
    // Has to come before SDL_Init, which picks the video driver.
    SDL_SetHint(SDL_HINT_VIDEO_DRIVER, "dummy");
    SDL_Init(SDL_INIT_VIDEO);
    window = SDL_CreateWindow("bench", width, height, 0);
    renderer = SDL_CreateRenderer(window, SDL_SOFTWARE_RENDERER);
    assets.discover("", {});
    app::Options options;
    options.game_dir = test::program_folder() / "Content";
    if (visuals_folder) options.visuals_dir = test::program_folder() / visuals_folder;
    options.preferences_file = folder / "preferences.conf";
    options.mute = options.unattended = options.fixed_clock = true;
    runtime = std::make_unique<app::Runtime>(options, assets, app::Extension{}, window, renderer, nullptr);
  }
  ~WindowedProgram() {
    // Members are destroyed after this body has run, so without the reset the runtime would
    // outlive its renderer and window.
    runtime.reset();
    SDL_DestroyRenderer(renderer);
    SDL_DestroyWindow(window);
    SDL_Quit();
  }
};

}  // namespace zq::bench
