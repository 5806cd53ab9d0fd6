// Rule memory: what some rules keep beside the world.
#pragma once

#include <memory>
#include <vector>

#include "sim/match-runtime/units/structure-gifts.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/rule-state.h"

namespace zq::sim::match_runtime {

struct RuleMemory {
  RuleState rule_state;
  std::vector<unit_health::RepairRemainder> repair_remainders;  // by repairer
  struct KickoutRecord {
    i16 active = 0, x = 0, z = 0, y = 0;  // whole world units of the last move off a site
  };
  std::vector<KickoutRecord> kickout_records;
  struct UnitRules {
    u8 sea_rule = 0;
    std::vector<i32> reuse_ticks;   // per player and slot: tick from which the slot may be used again
    std::vector<u32> yard_offsets;  // per type: 0, or 1 + where its turned yards begin
    std::vector<u8> turned_yards;   // facings 1, 2, 3 of each type that has them
  } unit_rules;
  std::unique_ptr<StructureGiftState> structure_gifts;
};

}  // namespace zq::sim::match_runtime
