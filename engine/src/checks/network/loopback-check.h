// The check of "--net-loopback-check": two machines in one process meet in a battle room and play a match.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

// Throws at the first thing that is wrong; answers the exit code.
int run_net_loopback_check(Runtime&, u32 ticks);

}  // namespace zq::app
