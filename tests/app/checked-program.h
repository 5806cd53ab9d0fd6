// The program on the fixture game, in a window that nobody sees and a working folder of its own: for its self-checks.
#pragma once

#include "app/drawing/output/render.h"
#include "app/drawing/output/window/window-start.h"
#include "output-window.h"
#include "quiet-program.h"
#include "support/places.h"

namespace zq::app {

struct CheckedProgram : testing::Test, QuietProgram {
  std::filesystem::path folder_before = std::filesystem::current_path();
  test::HiddenWindow window{1024, 768};

  CheckedProgram() {
    std::filesystem::current_path(folder / "");
    start(window.window, window.renderer);
    initialize_sdl(*runtime);
  }
  ~CheckedProgram() override {
    runtime.reset();
    std::filesystem::current_path(folder_before);
  }
};

}  // namespace zq::app
