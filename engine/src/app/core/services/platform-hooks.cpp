/*
 * Holds the one set of platform hooks that the whole program shares, and tells SDL how touch,
 * mouse and pen events may stand in for each other.
 */
#include "app/core/services/platform-hooks.h"

#include <SDL3/SDL.h>

#include <cstdlib>
#include <iostream>
#include <stdexcept>
#include <utility>

namespace zq::app {
namespace {

PlatformHooks& installed_hooks() {
  // Built on first use, so the hooks can be set or read at any time during start-up.
  static PlatformHooks hooks;
  return hooks;
}

}  // namespace

const PlatformHooks& platform_hooks() { return installed_hooks(); }
void set_platform_hooks(PlatformHooks hooks) { installed_hooks() = std::move(hooks); }

void set_input_hints() {
  // Static, so that `reported` lasts from one call to the next.
  static struct {
    const char *name, *value;
    bool reported = false;
  } hints[] = {{SDL_HINT_TOUCH_MOUSE_EVENTS, "0"},
               {SDL_HINT_MOUSE_TOUCH_EVENTS, "0"},
               {SDL_HINT_PEN_MOUSE_EVENTS, "1"},
               {SDL_HINT_PEN_TOUCH_EVENTS, "0"}};
  for (auto& hint : hints) {
    if (SDL_SetHint(hint.name, hint.value)) continue;
    // A refused hint that the environment also sets is let stand; without such a variable the
    // refusal is an error.
    const char* kept = std::getenv(hint.name);
    if (!kept) {
      throw std::runtime_error(std::string{"SDL refused the touch controls' input hint "} + hint.name + ": " +
                               SDL_GetError());
    }
    // Yields the old value: false the first time, which lets the message out, and true after that.
    if (std::exchange(hint.reported, true)) continue;
    std::clog << "zaqmire: the environment sets " << hint.name << '=' << kept
              << ", which the touch controls keep in place of " << hint.value << '\n';
  }
}

}  // namespace zq::app
