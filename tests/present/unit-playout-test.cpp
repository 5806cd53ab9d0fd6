/*
 * Checks how the units of a remote player are shown moving between their news, and how a unit's
 * path is planned ahead. Match is a world with one such unit: a test calls news to place the unit
 * and stamp its player's tick, then step, which moves the game clock on and lets the playout
 * observe the world. x reads the pose at the current game tick, so it belongs after step. The last
 * test needs no world and hands a path straight to plan_ahead.
 */
#include <gtest/gtest.h>

#include "data/legacy-defs.h"
#include "present/unit-playout/playout.h"

namespace zq::present::unit_playout {
namespace {

// One unit of a player elsewhere, which drives east by two world units a tick.
struct Match {
  World world;
  Unit units[2];
  UnitDef def;
  std::array<i32, player_count> ticks{};
  Playout playout;

  // The world points into this object's own def and units, so a copied Match would still refer to
  // the first one.
  Match() {
    def.max_velocity = 3 << 16;
    world.unit_defs = &def;
    world.unit_def_count = 1;
    world.units = units;
    world.unit_count = 2;
    Player& player = world.players[1];
    player.active = 1;
    player.controller = controller::remote;
    player.first_unit = player.last_unit = 1;
    units[1].type_index = 1;
    units[1].def_index = 1;
    units[1].index = 1;
  }
  void news(i32 tick) {
    ticks[1] = tick;
    units[1].x = 2 * tick << 16;
  }
  void step() {
    ++world.game_tick;
    playout.observe(world, ticks, {});
  }
  f64 x(u32 fraction = 0) {
    return playout.unit_pose(1, {static_cast<u32>(world.game_tick), fraction})->position.x / 65'536.0;
  }
};

TEST(UnitPlayout, UnitsMoveEvenlyThoughTheirNewsComeInBursts) {
  Match match;
  f64 before = 0, slowest = 99, fastest = 0;
  for (i32 tick = 0; tick < 400; ++tick) {
    if (tick % 5 == 0) match.news(tick);
    match.step();
    for (const u32 fraction : {0u, 32'768u}) {
      const f64 x = match.x(fraction);
      // The first ticks are left out, as the playout may still be settling. The last news, of tick
      // 395, puts the unit at 790.
      if (tick > 150) {
        slowest = std::min(slowest, x - before);
        fastest = std::max(fastest, x - before);
      }
      before = x;
    }
  }
  EXPECT_GT(slowest, 0.7) << "half a tick is one world unit";
  EXPECT_LT(fastest, 1.4);
  EXPECT_NEAR(before, 800, 15);
  EXPECT_EQ(match.playout.owner(1).restarts, 0u);
}

TEST(UnitPlayout, WhatLagsTooFarOrJumpsIsNotSmoothed) {
  Match match;
  for (i32 tick = 0; tick < 40; ++tick) {
    match.news(tick);
    match.step();
    match.x();
  }
  // The news leaps from tick 39 to tick 200, too far to catch up with smoothly.
  match.news(200);
  match.step();
  EXPECT_EQ(match.playout.owner(1).restarts, 1u);
  match.ticks[1] = 201;
  match.units[1].x = 9000 << 16;
  match.step();
  // The tick goes on while x stays at 9000, so the pose has to come to rest there exactly.
  match.ticks[1] = 230;
  for (int i = 0; i < 60; ++i) match.step();
  EXPECT_EQ(match.x(), 9000);
}

TEST(UnitPlayout, StopsTwelveTicksBeyondTheNews) {
  Match match;
  match.news(10);
  for (int i = 0; i < 100; ++i) match.step();
  const OwnerClock clock = match.playout.owner(1);
  EXPECT_EQ(clock.lead, longest_lead);
  EXPECT_LE(clock.rate, 0xC000u);
}

TEST(UnitPlayout, KnowsOnlyPlayersElsewhere) {
  Match match;
  match.step();
  EXPECT_TRUE(match.playout.unit_pose(1, {}));
  // Unit 0 isn't in the remote player's range, and unit 2 lies past the count of two.
  EXPECT_FALSE(match.playout.unit_pose(0, {}));
  EXPECT_FALSE(match.playout.unit_pose(2, {}));
  EXPECT_FALSE(match.playout.owner(10).present);
  match.world.players[1].controller = controller::computer;
  match.step();
  EXPECT_FALSE(match.playout.unit_pose(1, {}));
  EXPECT_FALSE(match.playout.owner(1).present);
}

TEST(Prediction, GoesRoundTheCornerAndStopsAtTheEnd) {
  Unit unit;
  unit.heading = 0;  // north
  UnitDef def;
  def.max_velocity = 4 << 16;
  def.acceleration = def.brake_rate = 1 << 16;
  def.turn_rate = 8192;
  Motion motion;
  motion.ground = true;
  motion.waypoint_count = 3;
  // North is towards negative z.
  motion.waypoints = {{{0, 0}, {0, -12}, {20, -12}}};
  const Plan plan = plan_ahead(unit, &def, motion, 0, 0);
  EXPECT_LT(plan[3].z, -3);
  EXPECT_GT(plan[planned_ticks].x, 4) << "round the corner";
  EXPECT_LT(plan[planned_ticks].x, 26);
  unit.carried_by = {1};
  EXPECT_EQ(plan_ahead(unit, &def, motion, 0, 0)[planned_ticks].z, 0);
}

}  // namespace
}  // namespace zq::present::unit_playout
