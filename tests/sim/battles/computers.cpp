// Computers: two of them play against each other.
#include "sim/battles/fights.h"

namespace zq::test {

void computers(Field& f, u32 tick) {
  if (tick == 0) {
    f.add(0, "ARMCOM", 330, 1640);
    f.add(0, "ARMLAB", 480, 1640);
    f.add(1, "CORCOM", 900, 1700);
    f.add(1, "FXCVEHW", 780, 1700);
    for (i32 i = 0; i < 4; ++i) f.add(1, "FXCTANK", 760 + 40 * i, 1500);
  }
  if (tick % 100 == 0) f.pay();
}

// Gives the computers other habits than the default ones; the strategies and the navies both use
// it. The switches in the list at the end share one type and need no numbers.
void change_computers(MatchSetup& setup) {
  data::match_rules::MatchRules& rules = setup.rules;
  rules.ai_income_multipliers = {.on = true, .production = {2, 3, 4}, .reclaim = {2, 3, 4}};
  rules.ai_factory_tick_filter = {.on = true, .skip_busy_background_queue = true, .power_toggle = 1};
  rules.ai_builder_withhold_threshold = {.on = true, .builders = 2};
  rules.ai_attack_wave_size = {.on = true, .units = 2};
  rules.ai_patrol_group_size = {.on = true, .units = 2};
  rules.ai_squad_assignment = {.on = true, .rules = 1};
  rules.ai_nearest_enemy_filter = {.on = true, .rules = 1};
  for (auto* const rule : {&rules.ai_squad5_factory_tick, &rules.ai_commander_keeps_orders_when_damaged,
                           &rules.ai_patrol_null_enemy_skip}) {
    rule->on = true;
  }
}

// Builds on computers, which places the bases first and also keeps filling the stores. The tick
// stands in the loop condition, so after tick 0 the loop ends before its first round.
void bold_computers(Field& f, u32 tick) {
  computers(f, tick);
  for (i32 i = 0; tick == 0 && i < 8; ++i) {
    f.add(0, i % 2 ? "ARMFLASH" : "ARMPW", 300 + 40 * i, 1480);
    f.add(1, i % 2 ? "CORMIST" : "FXCFIGH", 700 + 40 * i, 1360);
  }
}

// Each round adds four units, two for each side, so 24 join the commanders and yards. In the first
// group i % 3 picks the column and i / 3 the row: round 4 puts ours at 1130, 830.
void rule_the_sea(Field& f, u32 tick) {
  if (tick == 0) {
    f.add(0, "ARMCOM", 960, 560), f.add(1, "CORCOM", 700, 500);
    f.add(0, "FXAYARD", 1150, 1040), f.add(1, "FXCYARD", 1330, 1000);
    for (i32 i = 0; i < 6; ++i) {
      f.add(0, i % 2 ? "FXASUB" : "FXAHOVR", 1070 + 60 * (i % 3), 740 + 90 * (i / 3));
      f.add(1, i % 2 ? "FXCSUB" : "FXCSHIP", 1270 + 60 * (i % 3), 760 + 90 * (i / 3));
      f.add(0, i % 2 ? "FXAFIGH" : "FXABOMB", 900 + 50 * i, 500);
      f.add(1, i % 2 ? "FXCFIGH" : "FXCBOMB", 600 + 50 * i, 440);
    }
  }
  if (tick % 100 == 0) f.pay();
}

}  // namespace zq::test
