// What saving and loading keep: the meteors of the match, and what went wrong the last time.
#pragma once

#include "sim/rules/world-environment.h"

namespace zq::app {

struct SaveLoadState {
  sim::world_environment::MeteorState meteors;
  u32 save_failures = 0;     // scripts of units that were not saved
  u32 restore_failures = 0;  // things that were not restored
};

}  // namespace zq::app
