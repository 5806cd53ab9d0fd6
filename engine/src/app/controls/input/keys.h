// Keys: the focus, quick keys and Escape of the front end's screens.
#pragma once

#include "base/numbers.h"

struct SDL_KeyboardEvent;

namespace zq::app {

class Runtime;

void press_key(Runtime&, const SDL_KeyboardEvent&);
void record_typed_key(Runtime&, u8 key);  // in capitals

}  // namespace zq::app
