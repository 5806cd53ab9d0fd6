// What units ask before they act: how far is too far, how little too little, and is there room.
#include <gtest/gtest.h>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/ground/ground-missions.h"
#include "sim/orders/ground/making-way.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/paying-match.h"

namespace zq::sim::match_runtime {
namespace {

using test::at;
using Missions = test::PayingMatch;

// Of a store of 1000 a fifth is 200: 199 counts as low, 200 itself no longer.
TEST(MissionQuestions, PatrolsLookForMoreBelowAFifthOfTheStores) {
  for (const auto& [stored, low] : {std::pair{0.f, true}, {199.f, true}, {200.f, false}, {1000.f, false}}) {
    EXPECT_EQ(TickHost::Mission::low(stored, 1000), low) << stored;
  }
}

TEST(MissionQuestions, ALeashEndsAtItsLength) {
  Missions match;
  const u16 tank = match.add(0, test::type_tank, 200, 200);
  issue_ground_move(*match, tank, at(300, 300), false);
  TickHost host(*match);
  // A mission is made for a slot and an order, so the tank was given a move first; the leash is
  // then set by hand.
  TickHost::GroundMissions mission(host, match->slots[tank], *match->unit_views[tank].queue.primary, 0);
  for (const auto& [leash, away, outside] :
       {std::tuple{100, 99, false}, {100, 100, true}, {100, -100, true}, {0, 900, false}}) {
    // The end of the leash is already outside: 99 of 100 is within, 100 is not, in either
    // direction. A leash of 0 sets no limit, so even 900 away is not outside.
    mission.runtime.leash = leash;
    EXPECT_EQ(mission.outside_leash(at(400 + away, 500), 400, 500), outside) << leash << ", " << away;
  }
}

// On the very plot or one beside it.
TEST(MissionQuestions, APlaceInACrowdIsTakenWhenThereIsNoRoomLeft) {
  // Rounds 0 to 8 each free one of the nine spots around the goal, and round 9 frees none.
  constexpr i32 column = 30, row = 30, nowhere = 9;
  for (i32 free = 0; free <= nowhere; ++free) {
    Missions match;
    const u16 tank = match.add(0, test::type_tank, 200, 200);
    const i32 size = match.unit(tank).footprint_width;
    // Fills a square from its upper left plot: i / side counts the rows and i % side the columns.
    const auto block = [&](i32 x, i32 z, i32 side, u8 blocking) {
      spatial_state::World& map = match->land->spatial_world;
      for (i32 i = 0; i < side * side; ++i) {
        map.plots[static_cast<u32>(z + i / side) * map.width + static_cast<u32>(x + i % side)].blocking = blocking;
      }
    };
    // Everything from plot 16 to 45 is blocked on both axes, so the freed spot is the only room
    // near the goal.
    block(column - 14, row - 14, 30, 1);
    // Round 5, for example, frees the spot at column 30 + 2 - 1 = 31 and row 30 + 1 - 1 = 30. Its
    // size is that of the tank's footprint, so the tank just fits.
    if (free != nowhere) block(column + free % 3 - 1, row + free / 3 - 1, size, 0);
    TickHost host(*match);
    // The goal is the middle of a footprint whose corner lies on plot (30, 30): for a size of 2
    // that is 480 + 16 = 496 on each axis.
    EXPECT_EQ(host.place_taken(match.unit(tank), at(16 * column + 8 * size, 16 * row + 8 * size)), free == nowhere)
        << free;
  }
}

TEST(MissionQuestions, ACrowdIsAtMostFortyPlotsWide) {
  Missions match;
  const u16 tank = match.add(0, test::type_tank, 200, 200);
  // With each plot blocked, only the distance can decide: 40 plots, or 640 units, still count as
  // the same crowd, 41 do not.
  for (auto& plot : match->land->spatial_world.plots) plot.blocking = 1;
  TickHost host(*match);
  const i32 x = match.unit(tank).x >> 16, z = match.unit(tank).z >> 16;
  EXPECT_TRUE(host.place_taken(match.unit(tank), at(x + 40 * 16, z)));
  EXPECT_FALSE(host.place_taken(match.unit(tank), at(x + 41 * 16, z)));
}

TEST(MissionQuestions, WhoFindsHisWayClosedWaitsUntilItOpensAndOthersHaveGone) {
  Missions match;
  const u16 tank = match.add(0, test::type_tank, 200, 200);
  issue_ground_move(*match, tank, at(800, 200), false);
  spatial_state::World& map = match->land->spatial_world;
  // Column 30 lies between the tank in column 12 and its goal in column 50. It is filled from the
  // first row to the last, so there is no way round.
  const auto plant_trees = [&](u8 trees) {
    for (u32 row = 0; row < map.height; ++row) map.plots[row * map.width + 30].blocking = trees;
  };
  // Asks the move how it ends when its goal is reported unreachable. The phase is set back to 1 on
  // each call, so that all answers come from the same step.
  const auto end = [&] {
    RuntimeOrder& order = *runtime_order(*match, match->unit_views[tank].queue.primary);
    order.phase = 1;
    TickHost host(*match);
    return TickHost::GroundMissions(host, match->slots[tank], order, simulation_state::wake::goal_unreachable)
        .move_ground();
  };
  match->world.game_tick = 10000;
  EXPECT_EQ(end(), simulation_state::step_done) << "not even the land lets it come near";
  plant_trees(1);
  EXPECT_EQ(end(), simulation_state::step_done_when_followed);
  // At 11800, 1800 ticks after the way was found closed, the unit still waits although the trees
  // are gone; at 11801 the move ends.
  match->world.game_tick += 1800;
  plant_trees(0);
  EXPECT_EQ(end(), simulation_state::step_done_when_followed);
  match->world.game_tick += 1;
  EXPECT_EQ(end(), simulation_state::step_done);
}

// What a move comes to, and what the unit says to it.
TEST(MissionQuestions, AMoveIsOverWhereNobodyGetsAnyFurther) {
  namespace wake = simulation_state::wake;
  using simulation_state::step_done, simulation_state::step_done_when_followed;
  using enum data::UnitAnnouncementCategory;
  // The wait ends one tick after patience: with 1800 ticks stood it goes on, with 1801 it is over.
  constexpr u32 patience = 1800, now = 10000;
  const struct {
    const char* what;
    u32 wake;
    bool may_get_there;  // when others make way
    bool taken, own_idea, has_moved;
    // Ticks since the unit last moved, and whole units from there to its goal in x.
    u32 waited;
    i32 away;
    u32 result;
    data::UnitAnnouncementCategory said;
  } cases[] = {
      {"it waits", 0, false, false, false, true, patience, 100, step_done_when_followed, none},
      {"it has waited long", 0, false, false, false, true, patience + 1, 100, step_done, none},
      {"nobody sent it", 0, false, false, true, true, patience + 1, 100, step_done, none},
      {"it is there", wake::goal_reached, false, false, false, true, 0, 100, step_done, arrived},
      {"others are there", 0, false, true, false, true, 0, 600, step_done, arrived},
      {"as near as can be", wake::goal_unreachable, false, false, false, true, 0, 250, step_done, arrived},
      {"on another island", wake::goal_unreachable, false, false, false, true, 0, 251, step_done, none},
      {"it is shut in", wake::goal_unreachable, false, false, false, false, 0, 100, step_done, none},
      {"there is a way now", wake::goal_unreachable, true, false, false, true, 0, 100, step_done_when_followed, none},
  };
  for (const auto& c : cases) {
    Missions match;
    const u16 tank = match.add(0, test::type_tank, 200, 200);
    issue_ground_move(*match, tank, at(300, 200), false);
    match->world.game_tick = now;
    // Time is turned back by hand instead of ticking: a wait of 1801 puts the last move at tick
    // 8199.
    const u32 last_move = match->movement->ground_runtimes[tank]->motion.last_move_tick = now - c.waited;
    // For a taken goal the whole map is blocked; 600 units away is still within the 640 that one
    // crowd may span.
    for (auto& plot : match->land->spatial_world.plots) plot.blocking = c.taken;
    RuntimeOrder& order = *runtime_order(*match, match->unit_views[tank].queue.primary);
    order.phase = 1;
    // Whoever has moved got the order one tick before the last move. Otherwise both ticks are
    // equal, which means that it has not stirred since it was told to.
    order.issue_tick = last_move - c.has_moved;
    order.pending_events = c.may_get_there ? wake::goal_reachable : 0;
    // Unreachable goals count as arrived up to 250 units away, and at 251 the move ends without a
    // word.
    order.position = {match.unit(tank).x + c.away * whole, 0, match.unit(tank).z};
    if (c.own_idea) order.order_flags |= simulation_state::order_flag::transient;
    // Cleared after the order is issued, so that only what move_ground says is compared.
    match.services.said = none;
    TickHost host(*match);
    EXPECT_EQ(TickHost::GroundMissions(host, match->slots[tank], order, c.wake).move_ground(), c.result) << c.what;
    EXPECT_EQ(match.services.said, c.said) << c.what;
  }
}

TEST(MissionQuestions, OnlyWhoCanMoveStandsBy) {
  // In phase 0 the ability to move decides; in phase 2 standing by is given up even by a unit that
  // can move.
  for (const auto& [phase, moves, gives_up] :
       {std::tuple{0, true, false}, {0, false, true}, {1, true, false}, {2, true, true}}) {
    Missions match;
    const u16 tank = match.add(0, test::type_tank, 200, 200);
    RuntimeOrder& order = insert_ground_order(*match, tank, data::mission_types::standby, nullptr, 0, 0);
    match.unit(tank).has_movement = moves;
    order.phase = static_cast<u8>(phase);
    TickHost host(*match);
    const u32 result = TickHost::GroundMissions(host, match->slots[tank], order, 0).standby();
    EXPECT_EQ(result == simulation_state::step_give_up, gives_up) << phase << moves;
  }
}

TEST(MissionQuestions, WhatIsDamagedIsRepairedByWhoMayGoThere) {
  constexpr u32 roam = 2, unknown = 3;
  const struct {
    u32 standing;
    // The tank is whole at 300, so that case leaves nothing to repair, and the standing order 3
    // refuses even a damaged one.
    i32 health;
    bool repairs;
  } cases[] = {{roam, 100, true}, {roam, 300, false}, {unknown, 100, false}};
  for (const auto& c : cases) {
    Missions match;
    const u16 builder = match.add(0, test::type_builder, 200, 200), tank = match.add(0, test::type_tank, 300, 200);
    match.unit(tank).health = c.health;
    u32& state = match.unit(builder).state_flags;
    // The field is two bits wide. It is emptied first, since an OR alone would mix the old
    // standing order with the new.
    state = (state & ~(3u << unit_state::move_order_shift)) | c.standing << unit_state::move_order_shift;
    issue_ground_move(*match, builder, at(300, 300), false);
    TickHost host(*match);
    TickHost::GroundMissions mission(host, match->slots[builder], *match->unit_views[builder].queue.primary, 0);
    EXPECT_EQ(mission.queue_repair(match->unit_views[tank]), c.repairs) << c.standing << ", " << c.health;
  }
}

// Who is nearly there gives up sooner.
TEST(MissionQuestions, WhoStandsAsksOthersForWayOnlyForAWhile) {
  // On a way of 300 units it asks for up to 1800 ticks, on one of 80 only for 300. Each limit
  // itself still asks.
  const struct {
    i32 way;
    u32 stood;
    bool asks;
  } cases[] = {{300, 1800, true}, {300, 1801, false}, {80, 300, true}, {80, 301, false}};
  for (const auto& c : cases) {
    Missions match;
    const u16 tank = match.add(0, test::type_tank, 200, 200), other = match.add(0, test::type_tank, 232, 200);
    match.unit(other).state_flags |= 1u << unit_state::move_order_shift;  // it may leave its place
    match.tick(10);
    issue_ground_move(*match, tank, at(200 + c.way, 200), false);
    // One tick lets the move begin before its order is altered.
    match.tick();
    RuntimeOrder& order = *runtime_order(*match, match->unit_views[tank].queue.primary);
    // Marks the goal as one that can be reached if others make way.
    order.pending_events |= simulation_state::wake::goal_reachable;
    // Standing counts from the later of the last move and the order, so a fresh order starts the
    // time again.
    const u32 since = std::max(match->movement->ground_runtimes[tank]->motion.last_move_tick, order.issue_tick);
    match->world.game_tick = static_cast<i32>(since + c.stood);
    EXPECT_EQ(make_way(*match, tank, false), c.asks) << c.way << ", " << c.stood;
  }
}

TEST(MissionQuestions, ScriptsHearHowFastAUnitGoes) {
  Missions match;
  const u16 tank = match.add(0, test::type_tank, 200, 200);
  match->world.unit_defs[test::type_tank].move_rate1 = 1000;
  match->world.unit_defs[test::type_tank].move_rate2 = 2000;
  TickHost host(*match);
  // Rate 0 is only for who neither drives nor turns; turning on the spot counts as 1. Each limit
  // belongs to the rate below it: 1000 is still 1 and 1001 is 2, 2000 is still 2 and 2001 is 3.
  for (const auto& [speed, turn, rate] :
       {std::tuple{0, 0, 0u}, {0, 5, 1u}, {1000, 0, 1u}, {1001, 0, 2u}, {2000, 0, 2u}, {2001, 0, 3u}}) {
    unit_movement::Movement motion;
    motion.speed = speed;
    motion.turn_step = static_cast<i16>(turn);
    EXPECT_EQ(host.plain_move_rate(match->slots[tank], motion), rate) << speed;
  }
}

}  // namespace
}  // namespace zq::sim::match_runtime
