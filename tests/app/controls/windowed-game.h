// The fixture game in a window that nobody sees, with a working folder of its own.
#pragma once

#include "../output-window.h"
#include "app/controls/touch/lifecycle.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/render.h"
#include "app/match/match-clock.h"
#include "assets/store/asset-store.h"
#include "checks/headless-match.h"
#include "sim/match-runtime/match.h"
#include "support/places.h"

namespace zq::app {

struct WindowedGame {
  test::TemporaryFolder folder;
  std::filesystem::path folder_before = std::filesystem::current_path();
  test::HiddenWindow window;
  AssetStore assets{test::program_folder() / "Content", 10'000};
  std::unique_ptr<Runtime> runtime;

  WindowedGame(int width = 800, int height = 600) : window(width, height) {
    std::filesystem::current_path(folder / "");
    assets.discover("", {});
    Options options;
    options.game_dir = test::program_folder() / "Content";
    options.preferences_file = folder / "preferences.conf";
    options.mute = options.unattended = options.fixed_clock = true;
    options.seed = 1;
    runtime =
        std::make_unique<Runtime>(std::move(options), assets, Extension{}, window.window, window.renderer, nullptr);
    initialize_sdl(*runtime);
    install_lifecycle_watch(*runtime);
  }
  bool lives_on(u16 unit) {
    for (int tick = 0; tick < 300; ++tick) step_match_simulation(*runtime);
    return runtime->match->world.units[unit].type_index != 0;
  }
  ~WindowedGame() {
    remove_lifecycle_watch(*runtime);
    std::filesystem::current_path(folder_before);
  }
};

}  // namespace zq::app
