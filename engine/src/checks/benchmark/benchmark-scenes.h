// Benchmark scenes: how fast a match is drawn in its window, and where the time of a frame goes.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

// Two scenes of a skirmish and two of a campaign's mission, so many frames each and one line for each.
void run_benchmark(Runtime&, u64 frames);

}  // namespace zq::app
