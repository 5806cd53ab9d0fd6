/*
 * Sets the quit flag, then shows the message, if there is one, in a box with the pointer released,
 * or on stderr when no box can be shown.
 */
#include "app/core/window/quitting.h"

#include <SDL3/SDL.h>

#include <cstdio>

#include "app/core/runtime/run-state.h"
#include "app/core/window/host-window.h"

namespace zq::app {

void quit_application(RunState& state, SDL_Window* window, const std::string& message) {
  state.quit = true;
  if (message.empty()) return;
  release_pointer(window);
  if (!window || !SDL_ShowSimpleMessageBox(0, SDL_GetWindowTitle(window), message.c_str(), window)) {
    std::fprintf(stderr, "%s\n", message.c_str());
  }
}

}  // namespace zq::app
