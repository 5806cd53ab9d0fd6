// The reclaim check: in a headless match the commander takes the nearest feature apart, and has to be paid for it.
#pragma once

#include <optional>
#include <string>

#include "sim/match-runtime/legacy-records.h"

namespace zq::app {

class Runtime;

struct ReclaimCheck {
  u16 builder = 0, feature = 0;
  FixedVec3 point;  // the feature's middle
  std::string name;
  f64 metal = 0, energy = 0;                // that it holds
  f64 earned_metal = 0, earned_energy = 0;  // by the builder's player, until the tick before
  std::optional<i32> paid_tick, gone_tick;
  bool given_up = false;
};

ReclaimCheck begin_reclaim_check(Runtime&);  // throws when there is no builder, or nothing to reclaim
void tick_reclaim_check(Runtime&, ReclaimCheck& check);
// Prints how far it has come. Throws when the builder has given up, or got nothing for its work.
void finish_reclaim_check(Runtime&, const ReclaimCheck& check);

}  // namespace zq::app
