// Placing buildings: the frame under the pointer, and the order to build there.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

void place_pending_build(Runtime&, f32 x, f32 y);

}  // namespace zq::app
