/*
 * Checks what kills do for a unit: its level, the percentages for damage and reload, its accuracy,
 * its capture level and whether it leads. The first test uses default rules, where steps are
 * regular; the second gives one type thresholds of its own and changes them between calls. Rows
 * sit at and around the limits, where rounding and caps show.
 */
#include <gtest/gtest.h>

#include "data/match-rules.h"
#include "sim/rules/health/unit-health.h"

namespace zq::sim::unit_health {
namespace {

using data::match_rules::MatchRules;
using data::match_rules::UnitTypeRules;

TEST(Veterans, RiseWithEveryFiveKills) {
  const Rules rules;
  // Under default rules the level is kills / 5. Each level takes 4 off damage taken, adds 6 to
  // damage dealt and takes 6 off reload, up to level 5; so 14 kills give level 2 and 92, 112, 88.
  // Accuracy is kills / 12, and neither it nor the level is capped.
  const struct {
    u16 kills;
    i32 level, taken, dealt, reload;
    bool leads;
    i32 accuracy, capture;
  } cases[] = {
      {0, 0, 100, 100, 100, false, 0, 0},
      {4, 0, 100, 100, 100, false, 0, 0},
      {5, 1, 96, 106, 94, false, 0, 1},
      {14, 2, 92, 112, 88, true, 1, 2},
      {25, 5, 80, 130, 70, true, 2, 5},
      {60, 12, 80, 130, 70, true, 5, 12},
      {40000, 8000, 80, 130, 70, true, 3333, 8000},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(veterancy_level(rules, 1, c.kills), c.level) << c.kills;
    EXPECT_EQ(veteran_damage_taken_percent(rules, 1, c.kills), c.taken) << c.kills;
    EXPECT_EQ(veteran_damage_dealt_percent(rules, 1, c.kills), c.dealt) << c.kills;
    EXPECT_EQ(veteran_reload_percent(rules, 1, c.kills), c.reload) << c.kills;
    EXPECT_EQ(veteran_leads(rules, 1, c.kills), c.leads) << c.kills;
    EXPECT_EQ(veteran_accuracy_divisor(rules, 1, c.kills), c.accuracy) << c.kills;
    EXPECT_EQ(veteran_capture_level(rules, 1, c.kills), c.capture) << c.kills;
  }
}

TEST(Veterans, ThresholdsOfTheirTypeComeFirst) {
  MatchRules mod;
  mod.veterancy_model.level_source = 1;
  mod.veterancy_model.lead_after = 1;
  mod.veterancy_model.capture_level = 1;
  mod.veterancy_model.damage_dealt_capped = false;
  UnitTypeRules types[2];
  types[1].has_veterancy_thresholds = true;
  types[1].veterancy_threshold_count = 3;
  types[1].veterancy_thresholds[0] = 5;
  types[1].veterancy_thresholds[1] = 10;
  types[1].veterancy_thresholds[2] = 20;
  // The tests below go on changing mod and types and expect the same rules object to answer
  // accordingly, so both must outlive it.
  const Rules rules(&mod, types);

  const struct {
    u16 kills;
    i32 level, capture;
    bool leads;
  } cases[] = {{4, 0, 0, false}, {5, 1, 1, false}, {6, 1, 1, true},
               {10, 2, 2, true}, {25, 3, 3, true}, {41, 3, 5, true}};
  // The level stops at the 3 thresholds, but capture goes on in steps of the last gap, 20 - 10: 30
  // kills give 4 and 40 give 5, hence 5 at 41. Leading needs more kills than the first threshold,
  // so 5 is not enough and 6 is.
  for (const auto& c : cases) {
    EXPECT_EQ(veterancy_level(rules, 1, c.kills), c.level) << c.kills;
    EXPECT_EQ(veteran_capture_level(rules, 1, c.kills), c.capture) << c.kills;
    EXPECT_EQ(veteran_leads(rules, 1, c.kills), c.leads) << c.kills;
  }
  // One threshold goes on in steps of itself, none is never reached.
  const struct {
    i32 count, first;
    u16 kills;
    i32 capture;
    bool leads;
  } few[] = {{1, 10, 10, 1, false}, {1, 10, 25, 2, true}, {1, 0, 3, 1, true}, {0, 0, 3, 0, false}};
  for (const auto& c : few) {
    types[1].veterancy_threshold_count = static_cast<u8>(c.count);
    types[1].veterancy_thresholds[0] = static_cast<u16>(c.first);
    EXPECT_EQ(veteran_capture_level(rules, 1, c.kills), c.capture) << c.count << " " << c.first << " " << c.kills;
    EXPECT_EQ(veteran_leads(rules, 1, c.kills), c.leads) << c.count << " " << c.first << " " << c.kills;
  }
  mod.veterancy_model.accuracy_rate_default = 0;
  EXPECT_EQ(veteran_accuracy_divisor(rules, 0, 50), 0);
  EXPECT_EQ(veterancy_level(rules, 0, 15), 3);  // 5, 10, 15 of all types
  // Type 0 has no thresholds of its own and stays at 130 even though damage_dealt_capped is off.
  EXPECT_EQ(veteran_damage_dealt_percent(rules, 0, 100), 130);
}

}  // namespace
}  // namespace zq::sim::unit_health
