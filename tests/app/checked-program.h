// The program on the fixture game, in a window that nobody sees and a working folder of its own: for its self-checks.
#pragma once

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/render.h"
#include "assets/store/asset-store.h"
#include "output-window.h"
#include "support/places.h"

namespace zq::app {

struct CheckedProgram : testing::Test {
  test::TemporaryFolder folder;
  std::filesystem::path folder_before = std::filesystem::current_path();
  test::HiddenWindow window{1024, 768};
  AssetStore assets{test::program_folder() / "Content", 10'000};
  std::unique_ptr<Runtime> runtime;

  CheckedProgram() {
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
  }
  ~CheckedProgram() override { std::filesystem::current_path(folder_before); }
};

}  // namespace zq::app
