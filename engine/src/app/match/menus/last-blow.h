// The last blow: a match goes on for some seconds after it is won, and its player reads why and sees where.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

void show_last_blow(Runtime&, u64 now);  // once a frame; nanoseconds

}  // namespace zq::app
