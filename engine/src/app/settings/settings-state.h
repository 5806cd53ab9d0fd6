// The engine's settings while the program runs, as far as they shape a match.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

u16 run_unit_limit(Runtime&);  // units of one player in the next match

// Starts a match with the players of the skirmish screen. Throws when it can't be started.
void start_skirmish(Runtime&, u16 unit_limit);

}  // namespace zq::app
