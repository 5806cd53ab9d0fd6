/*
 * Feeds work into frames and damaged units through a scripted host and checks progress, cost,
 * refunds and health against figures that can be worked out by hand. The host stands between the
 * rules and the accounts: it hands out the two debits, and it records refunds, completions and the
 * last health event. One more test checks how income is scaled for computer players, without any
 * host.
 */
#include <gtest/gtest.h>

#include "data/match-rules.h"
#include "sim/rules/health/unit-health.h"

namespace zq::sim::unit_health {
namespace {

// One builder with an account, and a frame or a damaged unit.
struct SiteHost final : ConstructionHost {
  // The answers about target and owner are fixed, so a result depends only on the units, the
  // accounts and the rules that a test sets.
  bool target_is_live(const Unit&) override { return true; }
  // Keeps the kind of the latest event. Zero stands for none, and the decay test loops until it
  // changes.
  void apply_health_event(Unit&, const Unit*, const HealthEvent& event) override { destroyed_by = event.kind; }
  bool target_owner_present(const Unit&) override { return false; }
  u8 target_owner_status(const Unit&) override { return 1; }
  u64 source_owner_route(const Unit&) override { return 0; }
  u64 fallback_route() override { return 0; }
  void share_health_event(u64, const HealthEvent&) override {}
  EconomyDebit& energy_debit(const Unit&) override { return energy; }
  EconomyDebit& metal_debit(const Unit&) override { return metal; }
  void refund_metal(const Unit&, f32 amount) override { refunded += amount; }
  void complete_construction(Unit&, Unit&) override { ++completed; }

  EconomyDebit energy, metal;
  f32 refunded = 0;
  i32 completed = 0;
  u8 destroyed_by = 0;
};

// Work of 10 is a hundredth of the build time, so such a step costs 5 energy and 1 metal and adds
// 3 health.
const UnitType frame_type{.build_cost_energy = 500, .build_time = 1000, .max_health = 300, .build_cost_metal = 100};

TEST(Building, TurnsWorkIntoAUnitAndItsCost) {
  SiteHost host;
  Unit builder{.index = 1}, frame{.index = 2, .type = &frame_type, .build_remaining = 1};
  // Counts only steps that made progress. The loop ends because a finished frame takes no more
  // work.
  i32 steps = 0;
  while (apply_build_progress(builder, frame, 10, host).progressed) ++steps;
  EXPECT_NEAR(steps, 100, 1);  // single precision may leave a trace of work
  EXPECT_EQ(host.completed, 1);
  EXPECT_EQ(frame.build_remaining, 0);
  EXPECT_NEAR(frame.health, 300, 1);
  EXPECT_NEAR(host.energy.granted, 500, 0.1);
  EXPECT_NEAR(host.metal.granted, 100, 0.1);
  EXPECT_EQ(frame.work_flags, 1u << 15);
}

TEST(Building, DividesItsWorkInDoublePrecision) {
  SiteHost host;
  // The start is 1/64, which is exact in binary. Taking away 15/1000 leaves 0.000625, small enough
  // for a rounding error in the quotient to show.
  Unit builder{.index = 1}, frame{.index = 2, .type = &frame_type, .build_remaining = 0.015625f};
  apply_build_progress(builder, frame, 15, host);
  EXPECT_EQ(frame.build_remaining, 0.000625f);  // 0.000625000335 with a quotient in single precision
}

TEST(Building, StandsStillWhileItsBuilderOwes) {
  SiteHost host;
  Unit builder{.index = 1}, frame{.index = 2, .type = &frame_type, .build_remaining = 1};
  host.metal.unpaid = 1;
  EXPECT_FALSE(apply_build_progress(builder, frame, 10, host).progressed);
  EXPECT_EQ(frame.build_remaining, 1);
  EXPECT_EQ(host.energy.granted, 0);
  // Only metal is owed, yet energy stands still too. Its demand of 500 * 10 / 1000 is recorded all
  // the same, without being granted.
  EXPECT_EQ(host.energy.requested, 5);
}

TEST(Building, NeglectedFramesDecayAndGiveTheirMetalBack) {
  SiteHost host;
  // The frame is its own source of work below, and the work is negative, so the same function
  // takes it apart.
  Unit frame{.index = 2, .health = 150, .type = &frame_type, .build_remaining = 0.5f};
  const f32 decay = build_decay_rate(frame_type, 11);
  EXPECT_EQ(decay, -22);
  i32 steps = 0;
  while (host.destroyed_by == 0 && ++steps < 100) apply_build_progress(frame, frame, decay, host);
  // Half of 1000 leaves 500 to undo: 22 steps undo 484 and the 23rd reaches the end.
  EXPECT_EQ(steps, 23);  // 500 / 22
  EXPECT_EQ(host.destroyed_by, 9);
  // Half of the 100 metal was put in. The last step may only give back what is left, as 23 full
  // steps would come to 50.6.
  EXPECT_NEAR(host.refunded, 50, 0.1);
  EXPECT_LE(frame.health, 1);
}

TEST(Repair, GoesByTheRulesOfTheMatch) {
  // By work, 20 of 1000 restores 6 of 300 points a step, so ten steps give 60 points, and 10 of
  // 500 energy a step comes to 100.
  const struct {
    const char* what;
    u8 mode;
    f32 work;
    i32 steps, health;
    f32 energy;
  } cases[] = {
      {"one point a step", 0, 100, 10, 110, 10},
      {"by work", 1, 20, 10, 160, 100},
      {"exact", 2, 5, 4, 106, 12},  // 1.5 points a step
      {"poor", 0, 100, 0, 100, 0},
  };
  for (const auto& c : cases) {
    data::match_rules::MatchRules mod;
    mod.repair_rate.mode = c.mode;
    SiteHost host;
    // Health is a whole number, so the exact mode needs somewhere to carry fractions. Four steps
    // of 1.5 make 6 only if the halves are kept; otherwise they would make 4.
    RepairRemainder remainders[2];
    host.rules = Rules(&mod);
    host.remainders = remainders;
    Unit repairer{.index = 1}, target{.index = 2, .health = 100, .type = &frame_type};
    for (i32 i = 0; i < c.steps; ++i) EXPECT_TRUE(recover_health(repairer, target, c.work, host).applied) << c.what;
    EXPECT_EQ(target.health, c.health) << c.what;
    EXPECT_EQ(host.energy.granted, c.energy) << c.what;
  }
  SiteHost host;
  host.energy.unpaid = 1;
  Unit target{.index = 2, .health = 100, .type = &frame_type};
  EXPECT_FALSE(recover_health(target, target, 10, host).applied);
  EXPECT_EQ(target.health, 100);
  host.energy = {};
  UnitType at_once = frame_type;
  // A build time of zero leaves nothing to divide by, so the repair must be refused.
  at_once.build_time = 0;
  data::match_rules::MatchRules exact;
  exact.repair_rate.mode = 2;
  host.rules = Rules(&exact);
  Unit wall{.index = 1, .health = 100, .type = &at_once};
  EXPECT_FALSE(recover_health(target, wall, 10, host).applied);
  host.rules = {};
  target.health = static_cast<i16>(frame_type.max_health);
  EXPECT_FALSE(recover_health(target, target, 10, host).applied);
  // One point below full health is the border at which repair is accepted again.
  --target.health;
  EXPECT_TRUE(recover_health(target, target, 10, host).applied);
}

TEST(Income, ComputersEarnByDifficulty) {
  const IncomeMultipliers table{{0.25, 0.5, 2}};
  const struct {
    bool present;
    u8 controller;
    i32 difficulty;
    f32 fixed, by_table;
  } cases[] = {{true, 1, 0, 10, 10}, {true, 2, 0, 5, 2.5f}, {true, 2, 1, 7, 5},
               {true, 2, 2, 10, 20}, {true, 2, -1, 10, 20}, {false, 2, 0, 10, 10}};
  // Only a present player with controller 2 is scaled. A difficulty of -1 pays like 2, in the
  // fixed shares as well as by the table.
  for (const auto& c : cases) {
    // Starting at 1 rather than 0 shows that income is added to the slot and does not replace what
    // is there.
    f32 slot = 1;
    EXPECT_EQ(credit_metal(slot, 10, c.present, c.controller, c.difficulty), c.fixed);
    EXPECT_EQ(slot, 1 + c.fixed);
    EXPECT_EQ(credit_energy(slot, 10, c.present, c.controller, c.difficulty, table), c.by_table);
  }
}

}  // namespace
}  // namespace zq::sim::unit_health
