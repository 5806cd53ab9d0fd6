// The pointer: what lies under it, and what a press on a screen of the front end does.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

void update_pointer(Runtime&, f32 x, f32 y);  // in the frame's coordinates
void pick_cursor_unit(Runtime&, bool pressed);

// Carries out what the selected gadget of the front end stands for.
void activate(Runtime&);

}  // namespace zq::app
