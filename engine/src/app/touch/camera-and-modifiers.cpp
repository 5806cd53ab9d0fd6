#include "app/touch/camera-and-modifiers.h"

#include <SDL3/SDL.h>

namespace zq::app {

void remap_command_key(Runtime&, SDL_Event&) {}
u16 input_modifiers(Runtime&) { return static_cast<u16>(SDL_GetModState()); }

}  // namespace zq::app
