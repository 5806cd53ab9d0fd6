// Modifier keys, from the keyboard and from what stands in for one.
#pragma once

#include "base/numbers.h"

union SDL_Event;

namespace zq::app {

class Runtime;

void remap_command_key(Runtime&, SDL_Event&);
// SDL's bits of the modifier keys that are held.
u16 input_modifiers(Runtime&);

}  // namespace zq::app
