/*
 * Reports modifier keys, where event_modifiers, when set, takes precedence over SDL's present
 * state; key events pass unchanged.
 */
#include "app/touch/camera-and-modifiers.h"

#include <SDL3/SDL.h>

#include "app/runtime/runtime.h"

namespace zq::app {

void remap_command_key(Runtime&, SDL_Event&) {}
u16 input_modifiers(Runtime& runtime) {
  return runtime.state.event_modifiers.value_or(static_cast<u16>(SDL_GetModState()));
}

}  // namespace zq::app
