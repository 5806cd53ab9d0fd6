/*
 * Checks that mission conditions survive a round trip through a Bank. Each test starts from
 * mission(), whose two victory conditions and one defeat condition must exist before loading:
 * save_conditions writes progress into the bank, and load_conditions puts it into a second
 * controller set up in the same way.
 */
#include <gtest/gtest.h>

#include "data/persist/bank.h"
#include "sim/rules/scenario/scenario.h"

using namespace zq;
using namespace zq::sim::scenario;

namespace {

Controller mission() {
  Controller controller;
  controller.registered = true;
  controller.victory[0] = Condition{.kind = Kind::kill_unit_type, .num_left_to_kill = 5};
  controller.victory[1] = Condition{.kind = Kind::move_unit_to_radius, .point_y = unresolved_point};
  controller.victory_count = 2;
  controller.defeat[0] = Condition{.kind = Kind::all_units_killed};
  controller.defeat_count = 1;
  return controller;
}

}  // namespace

TEST(ScenarioSave, ConditionsGoOnFromWhereTheyStood) {
  Controller played = mission();
  played.victory[0]->num_left_to_kill = 2;
  played.victory[0]->celebrated = 1;
  played.victory[1]->point_x = 7;
  played.victory[1]->point_y = 8;
  played.defeat[0]->satisfied = 1;
  data::persist::Bank bank;
  // Two victory conditions and one defeat condition make the three accounts expected below.
  ASSERT_TRUE(save_conditions(played, bank, GameKind::campaign));
  EXPECT_EQ(bank.accounts.size(), 3u);

  Controller loaded = mission();
  ASSERT_TRUE(load_conditions(loaded, bank, GameKind::campaign));
  EXPECT_EQ(loaded.victory[0]->num_left_to_kill, 2);
  EXPECT_EQ(loaded.victory[0]->celebrated, 1);
  EXPECT_EQ(loaded.victory[1]->point_x, 7);
  EXPECT_EQ(loaded.victory[1]->point_y, 8);
  EXPECT_EQ(loaded.defeat[0]->satisfied, 1);
}

TEST(ScenarioSave, APointThatIsNotWholeStaysOpen) {
  data::persist::Bank bank;
  // The account exists but holds only PointX and PointY. That is too little for a point, so
  // loading succeeds and takes over neither value.
  bank_open_account(bank, condition_record_name(static_cast<u32>(Kind::move_unit_to_radius)));
  bank_set_int(bank, "PointX", 7);
  bank_set_int(bank, "PointY", 8);
  Controller loaded = mission();
  ASSERT_TRUE(load_conditions(loaded, bank, GameKind::campaign));
  EXPECT_EQ(loaded.victory[1]->point_x, 0);
  EXPECT_EQ(loaded.victory[1]->point_y, unresolved_point);
}

TEST(ScenarioSave, OnlyMissionsHaveConditions) {
  data::persist::Bank bank;
  EXPECT_TRUE(save_conditions(mission(), bank, GameKind::skirmish));
  EXPECT_TRUE(bank.accounts.empty());
  Controller broken = mission();
  // Only victory[0] and victory[1] are filled, so a count of 3 includes an empty entry and saving
  // has to fail.
  broken.victory_count = 3;
  EXPECT_FALSE(save_conditions(broken, bank, GameKind::campaign));
  broken.registered = false;
  EXPECT_FALSE(load_conditions(broken, bank, GameKind::campaign));
}
