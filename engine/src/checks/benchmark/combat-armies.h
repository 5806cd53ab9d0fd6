// Combat armies: a battle that begins the same way every time, for whoever measures drawing and simulation.
#pragma once

#include <vector>

#include "sim/match-runtime/legacy-records.h"

namespace zq::app {

class Runtime;

struct BenchmarkCombatMember {
  u8 player = 0;
  u16 type = 0;
  u16 unit = 0;        // the slot that it was given
  FixedVec3 position;  // where it was put
};

// What a member's slot holds now.
struct BenchmarkCombatObservation {
  u16 type = 0;  // 0: empty
  u8 player = 0;
  i16 health = 0;
};

// Units that a long measurement keeps fighting, and what became of them.
struct BenchmarkCombatCohort {
  struct Census {
    u32 tick = 0;
    u32 live_cohort = 0, live_total = 0;
    u64 replacements = 0;  // until then
  };

  std::vector<BenchmarkCombatMember> members;  // in the order in which they were put
  std::vector<Census> census;                  // one for each second at most
  u64 replacement_attempts = 0, replacements = 0, replacement_failures = 0;
  u64 occupied_reuse_observations = 0;  // another unit held a member's slot
  u64 normal_attack_orders = 0;
  u64 observed_frames = 0;
  u32 minimum_live_cohort = 0, maximum_live_cohort = 0;
  u32 minimum_live_total = 0, maximum_live_total = 0;
  u32 next_census_tick = 0;
};

// Two armies of so many units beside the player's first unit, which the view then shows. Those of a cohort are kept
// in it. Throws std::runtime_error when a unit finds no place; the ones before it stay.
void spawn_combat_armies(Runtime&, u64 units, BenchmarkCombatCohort* cohort = nullptr);

// Puts back who fell, and sends them (or everyone) at the enemy. True when one of the local player's got an order.
bool renew_benchmark_combat(Runtime&, BenchmarkCombatCohort& cohort, bool order_all);

}  // namespace zq::app
