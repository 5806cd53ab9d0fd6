// The fixture game in a window that nobody sees, with a working folder of its own.
#pragma once

#include "../output-window.h"
#include "../quiet-program.h"
#include "app/controls/touch/lifecycle.h"
#include "app/drawing/output/render.h"
#include "app/drawing/output/window/window-start.h"
#include "app/match/match-clock.h"
#include "checks/headless/headless-match.h"
#include "sim/match-runtime/match.h"
#include "support/places.h"

namespace zq::app {

struct WindowedGame : QuietProgram {
  // Read before the constructor body changes the folder, so this is the one to return to.
  std::filesystem::path folder_before = std::filesystem::current_path();
  test::HiddenWindow window;

  WindowedGame(int width = 800, int height = 600) : window(width, height) {
    std::filesystem::current_path(folder / "");
    start(window.window, window.renderer);
    initialize_sdl(*runtime);
    install_lifecycle_watch(*runtime);
  }
  // Runs 300 ticks of the match; a slot whose type_index is 0 afterwards no longer holds the unit.
  bool lives_on(u16 unit) {
    for (int tick = 0; tick < 300; ++tick) step_match_simulation(*runtime);
    return runtime->match->world.units[unit].type_index != 0;
  }
  // The watch is removed while its runtime still exists, and the runtime goes before the window,
  // which as a member outlives this body.
  ~WindowedGame() {
    remove_lifecycle_watch(*runtime);
    runtime.reset();
    std::filesystem::current_path(folder_before);
  }
};

}  // namespace zq::app
