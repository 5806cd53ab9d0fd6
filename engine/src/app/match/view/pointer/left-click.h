// A left click in a match: selects, or carries out the armed command at what lies under the pointer.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

void handle_match_left_click(Runtime&, f32 x, f32 y, i32 clicks);

}  // namespace zq::app
