// The campaign run: missions played without a window, as fast as the machine can, with a report of how they went.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

inline constexpr u64 usual_campaign_ticks = 3000;

// Plays at most so many ticks, over all missions. Answers the exit status: 1 when a tick failed, else 0.
int run_headless_campaign(Runtime&, u64 ticks);

}  // namespace zq::app
