// The table of all that the program does instead of being played: its self-checks, benchmarks and scripted runs.
#pragma once

#include "app/core/runtime/run-modes.h"

namespace zq::app {

const RunModes& built_in_run_modes();

}  // namespace zq::app
