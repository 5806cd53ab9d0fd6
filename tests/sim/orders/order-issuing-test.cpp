// How orders come into a unit's queue, how they are counted and taken back, and how saved games keep them.
#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "data/mission-types.h"
#include "data/persist/persist-records.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/orders/saved-orders.h"

namespace zq::sim::match_runtime {

namespace {

using namespace data::mission_types;

// Turns whole units into 16.16 fixed point at height zero, so 1 becomes 65536. The product is a
// 32-bit integer, so arguments must stay within -32768 to 32767.
FixedVec3 at(i32 x, i32 z) { return {x * 65536, 0, z * 65536}; }

struct OrderIssuing : testing::Test {
  OrderIssuing()
      : tank(match.add(0, test::type_tank, 200, 200)),
        builder(match.add(0, test::type_builder, 300, 200)),
        factory(match.add(0, test::type_factory, 500, 300)),
        enemy(match.add(1, test::type_tank, 800, 800)) {}

  // Kind and whole x of every order, the first in front.
  std::string queue(u16 unit) {
    // Follows the next links from the front and drops the fraction of x. Each entry ends in a
    // space, so expected texts do too, and an empty queue gives an empty text.
    std::string text;
    for (const auto* order = match->unit_views[unit].queue.primary; order; order = order->next) {
      const RuntimeOrder* owned = runtime_order(*match, order);
      text += std::string(registered_names()[order->kind]) + "@" + std::to_string(owned->position.x >> 16) + " ";
    }
    return text;
  }

  // Must stay declared ahead of the unit numbers, because members are initialised in this order
  // and the numbers come from match.add.
  test::MatchFixture match;
  u16 tank, builder, factory, enemy;
};

}  // namespace

// The last argument decides: false clears the moves given before, true adds behind them.
TEST_F(OrderIssuing, AQueuedOrderGoesBehindTheLastOneThatWasGiven) {
  issue_ground_move(*match, tank, at(1, 1), false);
  issue_ground_move(*match, tank, at(2, 1), true);
  // What a mission adds meanwhile stays behind whatever the player adds.
  RuntimeOrder& added = *new_order(*match, tank, patrol);
  // The patrol is linked in by hand, past the issuing functions, behind the second move. The third
  // move must then land between the two, so adding is not simply going to the end of the list.
  added.position = at(9, 9);
  match->unit_views[tank].queue.primary->next->next = &added;
  issue_ground_move(*match, tank, at(3, 1), true);
  EXPECT_EQ(queue(tank), "Move_Ground@1 Move_Ground@2 Move_Ground@3 Patrol@9 ");
  issue_ground_move(*match, tank, at(4, 1), false);
  EXPECT_EQ(queue(tank), "Move_Ground@4 ");
}

TEST_F(OrderIssuing, HundredsAreQueuedAndSavedOneAfterTheOther) {
  constexpr i32 many = 400;
  // Only the first order is given as a replacement; the other 399 are queued. Each carries its own
  // number as x, so the saved sequence shows whether any changed places.
  for (i32 i = 0; i < many; ++i) issue_ground_move(*match, tank, at(i, 1), i != 0);
  std::vector<i32> saved;
  visit_saved_orders(
      *match, tank,
      [](void* user, const data::persist::SavedOrder* order, const data::persist::SavedGoal*) {
        static_cast<std::vector<i32>*>(user)->push_back(order->point[0] >> 16);
      },
      &saved);
  ASSERT_EQ(saved.size(), many);
  EXPECT_TRUE(std::ranges::is_sorted(saved));
}

TEST_F(OrderIssuing, WhatAUnitDoesByItselfGivesWay) {
  // The flag is set on the order already in the queue. The move that follows asks to be queued,
  // yet the flagged order is dropped rather than waited for.
  insert_ground_order(*match, tank, standby, nullptr, 0, 0).order_flags |= simulation_state::order_flag::transient;
  issue_ground_move(*match, tank, at(5, 5), true);
  EXPECT_EQ(queue(tank), "Move_Ground@5 ");
}

TEST_F(OrderIssuing, OfStandingOrdersGivenInAPauseTheLastOneHolds) {
  // The shift binds tighter than the mask, so this reads the two bits that hold the fire order, 0
  // to 3.
  const auto fire_order = [&] { return match.unit(tank).state_flags >> unit_state::fire_order_shift & 3; };
  issue_ground_move(*match, tank, at(900, 900), false);
  for (const i32 order : {2, 0, 1}) issue_state_order(*match, tank, standing_fire_order, order);
  // Standing orders go ahead of the move and keep the sequence they were given in. They show @0
  // because they have no position; their values 2, 0 and 1 are not printed. Carried out in turn,
  // the last one leaves 1.
  EXPECT_EQ(queue(tank), "Standing_FireOrder@0 Standing_FireOrder@0 Standing_FireOrder@0 Move_Ground@900 ");
  match.tick(10);
  EXPECT_EQ(fire_order(), 1u);
  EXPECT_EQ(queue(tank), "Move_Ground@900 ");

  // The fire order is 1 by now, so reading 0 later proves that this order was carried out,
  // although the unqueued move came after it and replaced the older move.
  issue_state_order(*match, tank, standing_fire_order, 0);
  issue_ground_move(*match, tank, at(300, 300), false);
  match.tick(10);
  EXPECT_EQ(fire_order(), 0u) << "a way given in the same pause takes nothing back";
  EXPECT_EQ(queue(tank), "Move_Ground@300 ");
}

TEST_F(OrderIssuing, AFactoryFinishesWhatItBuildsBeforeItListens) {
  // A count of zero is raised to one. The move is given unqueued, which would replace a tank's
  // moves, but here the build must keep the front.
  issue_building_build(*match, factory, test::type_tank, 0, false);
  issue_ground_move(*match, factory, at(5, 5), false);
  const RuntimeOrder* build = runtime_order(*match, match->unit_views[factory].queue.primary);
  ASSERT_NE(build, nullptr);
  EXPECT_EQ(build->kind, building_build);
  EXPECT_EQ(build->work_count, 1) << "at least one";
}

TEST_F(OrderIssuing, FactoriesCountWhatTheyBuild) {
  queue_factory_build(*match, factory, test::type_tank, 0);
  EXPECT_EQ(queue(factory), "");
  // Each count follows from the one before: 0+5=5, 5+3=8, 8-6=2. Taking 5 from 2 stops at 0 and
  // leaves no debt, so the next 2 counts in full.
  const struct { i32 delta, count; } steps[] = {{5, 5}, {3, 8}, {-6, 2}, {-5, 0}, {2, 2}};
  for (const auto& step : steps) {
    queue_factory_build(*match, factory, test::type_tank, step.delta);
    EXPECT_EQ(queued_build_count(*match, factory, test::type_tank), step.count) << step.delta;
  }
  // The queue now holds two tanks, a builder and one more tank. Taking two tanks removes the one
  // behind the builder and then one of the first pair, leaving one tank and the builder untouched.
  queue_factory_build(*match, factory, test::type_builder, 1);
  queue_factory_build(*match, factory, test::type_tank, 1);
  queue_factory_build(*match, factory, test::type_tank, -2);
  EXPECT_EQ(queued_build_count(*match, factory, test::type_tank), 1) << "taken from the last first";
  EXPECT_EQ(queued_build_count(*match, factory, test::type_builder), 1);
  // This order carries the tank type and the number 5 just as a build would, so the count has to
  // look at the kind of order as well.
  issue_order(*match, factory, queued_move, true, 0, nullptr, test::type_tank, 5);
  EXPECT_EQ(queued_build_count(*match, factory, test::type_tank), 1) << "other orders have numbers, too";
}

TEST_F(OrderIssuing, TheSameOrderAgainTakesItBack) {
  // Closeness is judged on each axis, not in a straight line: near is 15 and 10 away from there,
  // about 18 in all, and matches, while far is 17 away on x alone and does not.
  const FixedVec3 there = at(100, 100), near = at(115, 90), far = at(117, 100);
  const auto give = [&](const FixedVec3& point) {
    issue_or_cancel_order(*match, tank, move_ground, true, 0, &point, 0, 0);
  };
  give(there);
  give(far);
  EXPECT_EQ(queue(tank), "Move_Ground@100 Move_Ground@117 ");
  // This point is close to both waiting orders, being only 2 and 10 away from the second. The one
  // in front is taken, and nothing new is added.
  give(near);
  EXPECT_EQ(queue(tank), "Move_Ground@117 ");
}

TEST_F(OrderIssuing, APlotIsAimEnoughToTakeAnOrderBack) {
  const FixedVec3 click = at(100, 100);
  const struct {
    i32 x, z;
    bool taken;
  } cases[] = {{92, 107, true},   {107, 92, true},  {91, 100, false},
               {108, 100, false}, {100, 91, false}, {100, 108, false}};
  for (const auto& c : cases) {
    // Given unqueued, so an order that the previous case left behind cannot be matched in this
    // one.
    issue_ground_move(*match, tank, at(c.x, c.z), false);
    EXPECT_EQ(cancel_queued_order(*match, tank, move_ground, 0, &click, true), c.taken) << c.x << ", " << c.z;
  }
}

// What the screen shows of a queue.
TEST_F(OrderIssuing, OrdersAreSeenWhereTheyLead) {
  const FixedVec3 given = at(300, 400);
  // The position is wiped after issuing, so the 300,400 expected below cannot be read from there.
  // The guard order shows the place of the builder it guards, 300,200.
  issue_order(*match, tank, move_ground, false, 0, &given, 0, 0).position = {};
  issue_guard(*match, tank, builder, true);
  issue_patrol(*match, tank, at(500, 600), true);

  std::string seen;
  visit_primary_queue(
      *match, tank,
      [](void* text, const QueuedCommandView& view) {
        *static_cast<std::string*>(text) +=
            std::to_string(view.point.x >> 16) + "," + std::to_string(view.point.z >> 16) + " ";
      },
      &seen);
  EXPECT_EQ(seen, "300,400 300,200 500,600 ");
}

TEST_F(OrderIssuing, OnlyWhoIsArmedAttacksThePlaceThatItIsShown) {
  const FixedVec3 there = at(500, 500);
  EXPECT_TRUE(give_order(*match, tank, attack_chase, {.ground = &there}, false));
  // An attack on bare ground is queued as a different kind, Suppress. With neither a target nor a
  // place, even the armed tank is refused.
  EXPECT_EQ(queue(tank), "Suppress@500 ");
  EXPECT_FALSE(give_order(*match, builder, attack_chase, {.ground = &there}, false));
  EXPECT_FALSE(give_order(*match, tank, attack_chase, {}, false));
}

TEST_F(OrderIssuing, NobodyIsAnAllyOfWhoDoesNotPlay) {
  EXPECT_TRUE(allied(*match, 0, 0));
  EXPECT_FALSE(allied(*match, 0, 1));
  EXPECT_FALSE(allied(*match, 0, no_player));
  // Asked both ways round, since no_player must be turned down as either argument.
  EXPECT_FALSE(allied(*match, no_player, 0));
}

TEST_F(OrderIssuing, RefusedOrdersReachNobody) {
  const u16 free_slot = static_cast<u16>(tank + 10);
  issue_mobile_build(*match, free_slot, test::type_factory, at(1, 1), false, 3);
  EXPECT_EQ(queue(free_slot), "");
  const combat_state::AttackOrderRequest kamikaze{.kind = attack_kamikaze, .target = enemy};
  // A refused request returns false and also leaves a text in the match. It is cleared before the
  // next call, so the second text can only come from that call.
  EXPECT_FALSE(commit_attack_orders(*match, {.unit = tank}, {&kamikaze, 1}));
  EXPECT_STREQ(match->fault.text, "attack request descriptor");
  match->fault.clear();
  issue_order(*match, tank, mission_type_count, false, 0, nullptr, 0, 0);
  EXPECT_STREQ(match->fault.text, "order kind outside mission table");
  match->fault.clear();
}

TEST(BuildPosition, KeepsToTheGridOfTheFootprint) {
  const struct {
    // Plots are 16 wide. An odd width is centred on the middle of a plot, so 100 becomes 104 and
    // 95 becomes 88. An even width is centred on a line between plots, so 103 goes to 96, and 104,
    // exactly halfway, goes up to 112.
    i32 given, width, snapped;
  } cases[] = {{100, 3, 104}, {95, 3, 88}, {100, 2, 96}, {104, 2, 112}, {103, 2, 96}};
  for (const auto& c : cases) {
    EXPECT_EQ(snap_build_position(at(c.given, 0), static_cast<i16>(c.width), 2).x >> 16, c.snapped) << c.given;
  }
}

// --- Saved games ---

namespace {

// Copies each record as it is visited. Orders and goals are added in pairs, so the same index in
// both lists belongs to one order.
struct Saved {
  std::vector<data::persist::SavedOrder> orders;
  std::vector<data::persist::SavedGoal> goals;
  static void add(void* user, const data::persist::SavedOrder* order, const data::persist::SavedGoal* goal) {
    static_cast<Saved*>(user)->orders.push_back(*order);
    static_cast<Saved*>(user)->goals.push_back(*goal);
  }
};

}  // namespace

TEST_F(OrderIssuing, SavedOrdersComeBackAsTheyWere) {
  issue_guard(*match, builder, tank, false);
  issue_mobile_build(*match, builder, test::type_factory, at(700, 650), true, 0);
  insert_ground_order(*match, builder, self_destruct, nullptr, 0, 0);
  RuntimeOrder& head = *runtime_order(*match, match->unit_views[builder].queue.primary);
  // The order owns its goal, and the goal's first field points back to that order. Phase and wait
  // mask get unusual values too, so that losing any of them in saving would show.
  head.goal = std::make_unique<ground_orders::Goal>();
  *head.goal = {&head, ground_orders::goal_ring, 10, 20, 300, 400, 50, 60};
  head.phase = 3;
  head.wait_mask = 0x60;

  Saved before, after;
  visit_saved_orders(*match, builder, Saved::add, &before);
  ASSERT_EQ(before.orders.size(), 3u);
  EXPECT_EQ(before.orders[0].target, tank);
  EXPECT_EQ(before.orders[1].value, test::type_factory);
  stop_orders(*match, builder);
  // Read only after the old orders are gone, then handed to every restore, so that each order goes
  // behind the one restored before it.
  auto tails = saved_order_tails(*match, builder);
  for (std::size_t i = 0; i < before.orders.size(); ++i) {
    restore_saved_order(*match, builder, before.orders[i], before.goals[i], tails);
  }
  visit_saved_orders(*match, builder, Saved::add, &after);
  EXPECT_EQ(before.orders, after.orders);
  EXPECT_EQ(before.goals, after.goals);
}

}  // namespace zq::sim::match_runtime
