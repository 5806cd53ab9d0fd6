// The pointer: what lies under it.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

void update_pointer(Runtime&, f32 x, f32 y);  // in the frame's coordinates
void pick_cursor_unit(Runtime&);

}  // namespace zq::app
