// State digest: all of a match on which its further motion depends, as one number.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

u64 continuous_motion_state_digest(Runtime&);        // it holds the match's camera too
void reset_continuous_motion_environment(Runtime&);  // no meteor falls, and none is due

}  // namespace zq::app
