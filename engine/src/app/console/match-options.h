// Options of the console that are kept from match to match, and its profiler.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

void begin_profile_window(Runtime&);
void mark_profile(Runtime&, i32 mark);

}  // namespace zq::app
