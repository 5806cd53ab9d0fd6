// Units make way for what their player, or a friend of his, wants to build.
#include "sim/match-runtime/orders/kickout.h"

#include <gtest/gtest.h>

#include <string>

#include "data/mission-types.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/orders/ground/ground-missions.h"

namespace zq::sim::match_runtime {

namespace {

using namespace data::mission_types;

// Whole map units become fixed point with 16 fractional bits, so 400 turns into 26214400; the
// height stays 0.
FixedVec3 at(i32 x, i32 z) { return {x * 65536, 0, z * 65536}; }

// A builder that works elsewhere while it stands on the site of another one.
struct Kickouts : testing::Test {
  // A test may call begin() again for a fresh match. That replaces the fixture and the three unit
  // numbers, so nothing taken from the earlier match may be kept across the call.
  Kickouts() : site(at(400, 400)) { begin(); }
  void begin() {
    test::MatchSetup setup = test::flat_setup();
    setup.rules.orders_build_site_kickout = {.on = true, .kickout = true};
    // With this cost, a factory that is half unbuilt has taken 600 energy and one that is 0.51
    // unbuilt has taken 588, the two sides of the limit tested below.
    setup.kinds[test::type_factory].definition.build_cost_energy = 1200;
    match = std::make_unique<test::MatchFixture>(setup);
    // busy stands in the middle of the site and other 200 units to its side. frame is left
    // unfinished, as a work that busy can be told to go on with.
    busy = match->add(0, test::type_builder, 400, 400);
    other = match->add(0, test::type_builder, 200, 400);
    frame = match->add(0, test::type_factory, 700, 700, false);
  }

  // The tests below compare the result with null where a queue may have run empty; the helpers
  // here dereference it right after an order was issued.
  RuntimeOrder* head(u16 unit) { return runtime_order(**match, (*match)->unit_views[unit].queue.primary); }
  void clear_site() { clear_site_for(other); }
  // Runs the clearing step by hand, without a tick, so that the queues show just what it did. The
  // build order must be at the head of the builder's queue, which is why it is issued unqueued
  // first. 6 by 6 plots of 16 units make a site 96 units wide.
  void clear_site_for(u16 builder) {
    TickHost host(**match);
    issue_mobile_build(**match, builder, test::type_factory, site, false, 0);
    TickHost::GroundMissions(host, (*match)->slots[builder], *head(builder), 0).clear_build_site(6, 6, site);
  }
  // A space follows each name, so expected texts end in one and an empty queue gives an empty
  // text.
  std::string queue() {
    std::string names;
    for (const auto* order = (*match)->unit_views[busy].queue.primary; order; order = order->next)
      names += std::string(registered_names()[order->kind]) + " ";
    return names;
  }

  FixedVec3 site;
  std::unique_ptr<test::MatchFixture> match;
  u16 busy = 0, other = 0, frame = 0;
};

}  // namespace

TEST_F(Kickouts, ABuilderComesBackToWhatItHasNotBegun) {
  // The order is already in phase 2 but has no target yet. It must come back behind the move and
  // start again from phase 0, still knowing what to build.
  issue_mobile_build(**match, busy, test::type_factory, at(700, 700), false, 0).phase = 2;
  clear_site();
  EXPECT_EQ(queue(), "Move_Ground MobileBuild ");
  const RuntimeOrder* const later = runtime_order(**match, head(busy)->next);
  EXPECT_EQ(later->phase, 0);
  EXPECT_EQ(later->work_type, test::type_factory);
}

TEST_F(Kickouts, WhatHasCostMuchIsFinishedAsARepair) {
  const struct {
    f32 unbuilt;
    const char* queue;
  } cases[] = {{0.51f, "MobileBuild "}, {0.5f, "Move_Ground HelpBuild "}};
  // Both cases share one match; the unqueued build order in the second replaces what the first
  // left behind.
  for (const auto& c : cases) {
    (*match)->state.units[frame].build_remaining = c.unbuilt;
    // The target is what sets this apart from the test above: work has begun. At 0.51 unbuilt the
    // build order stays alone, at 0.5 the unit leaves and returns to the frame with a help order.
    issue_mobile_build(**match, busy, test::type_factory, at(700, 700), false, 0).target = &(*match)->unit_views[frame];
    clear_site();
    EXPECT_EQ(queue(), c.queue) << c.unbuilt;
  }
}

TEST_F(Kickouts, WhoIsSentAheadThenGoesOnAsTold) {
  for (const bool stunned : {false, true}) {
    issue_stop(**match, busy);
    // Only the move to 100 is issued unqueued and so begins a new queue; the other two are
    // appended.
    for (const i32 x : {100, 200, 300}) issue_ground_move(**match, busy, at(x, 100), x != 100);
    if (stunned) paralyze(**match, (*match)->slots[busy], 50);
    // The new place goes before the waiting moves, and a move queued later still lands at the end:
    // 600, 100, 200, 300, 700.
    ASSERT_TRUE(send_ahead_of_orders(**match, busy, at(600, 600)));
    issue_ground_move(**match, busy, at(700, 100), true);
    std::vector<i32> places;
    for (const auto* order = (*match)->unit_views[busy].queue.primary; order; order = order->next) {
      // A stun has an order of its own in the queue, so other kinds are passed over and both
      // rounds can expect the same places.
      if (order->kind == move_ground) places.push_back(runtime_order(**match, order)->position.x >> 16);
    }
    EXPECT_EQ(places, (std::vector<i32>{600, 100, 200, 300, 700})) << stunned;
  }
}

// No move may be put into the queue of a stunned unit: the stun remains the only entry.
TEST_F(Kickouts, WhoIsStunnedIsAskedToLeaveWhenHeCan) {
  paralyze(**match, (*match)->slots[busy], 50);
  clear_site();
  EXPECT_EQ(queue(), "Paralyze ");
}

// And they only if they need not hold their position.
TEST_F(Kickouts, ForABuilderOfSomebodyElseOnlyHisFriendsLeave) {
  const u16 builder = match->add(1, test::type_builder, 600, 400);
  // A reference into the live state, so each assignment below takes effect at once. The assertion
  // comes first because the OR after it only adds bits and would not give a clean maneuver order
  // over another one.
  u32& state = (*match)->state.units[busy].state_flags;
  ASSERT_EQ(match->unit(busy).move_order(), standing_order::hold_position);
  const u32 free_to_leave = state | standing_order::maneuver << unit_state::move_order_shift;

  // Three steps, each changing one condition: free but not allied stays, allied but holding its
  // position stays, allied and free leaves.
  state = free_to_leave;
  clear_site_for(builder);
  EXPECT_EQ(queue(), "");
  configure_player_alliances(**match, 0, {1, 1});
  state &= ~unit_state::standing_orders;
  clear_site_for(builder);
  EXPECT_EQ(queue(), "");
  state = free_to_leave;
  clear_site_for(builder);
  EXPECT_EQ(queue(), "Move_Ground ");
}

// A computer's units are not sent away.
TEST_F(Kickouts, ABuilderGivesUpWhereSomebodyGoesToAndFro) {
  // The site reaches from 652 to 748 in x and the tank patrols between 680 and 720, so it never
  // leaves the site by itself.
  const u16 tank = match->add(1, test::type_tank, 680, 200), builder = match->add(1, test::type_builder, 560, 200);
  match->tick(60);
  issue_patrol(**match, tank, at(720, 200), false);
  issue_mobile_build(**match, builder, test::type_factory, at(700, 200), false, 0);
  const auto waits = [&] { return head(builder) && head(builder)->kind == mobile_build; };
  EXPECT_TRUE(match->run_until([&] { return !waits(); }, 2400));
  // Two are the tank and the builder; a third would mean that the factory was begun after all.
  EXPECT_EQ((*match)->world.players[1].units_owned, 2);
}

TEST_F(Kickouts, ABuilderWaitsForAnArmyThatMakesWayUnlessSomebodyStays) {
  for (const bool one_is_stunned : {false, true}) {
    begin();
    const u16 builder = match->add(0, test::type_builder, 480, 300);
    for (i32 i = 0; i < 12; ++i) {
      // Three rows of four: x runs over 646, 682, 718 and 754, and the rows start at 220, 184 and
      // 148. Their patrols end 160 units further on, so the columns keep crossing the site around
      // (700, 300).
      const i32 x = 646 + i % 4 * 36, z = i / 4 * 36;
      issue_patrol(**match, match->add(0, test::type_tank, x, 220 - z), at(x, 380 - z), false);
    }
    // The stun outlasts the 6000 ticks of the wait below, so this tank in the middle of the site
    // cannot leave in time.
    if (one_is_stunned) paralyze(**match, (*match)->slots[match->add(0, test::type_tank, 700, 300)], 10000);
    match->tick(30);
    issue_mobile_build(**match, builder, test::type_factory, at(700, 300), false, 0);
    // A target on the head order means that a frame stands. The other way to end is that the build
    // order is gone.
    const auto begins = [&] { return head(builder) && head(builder)->target; };
    const auto goes_on = [&] { return !head(builder) || head(builder)->kind != mobile_build; };
    ASSERT_TRUE(match->run_until([&] { return begins() || goes_on(); }, 6000)) << one_is_stunned;
    EXPECT_EQ(begins(), !one_is_stunned);
  }
}

// He is sent between others who rest there, too near to each other to let him through.
TEST_F(Kickouts, ABuilderGivesUpWhereSomebodyNeverGetsOut) {
  const u16 builder = match->add(0, test::type_builder, 614, 599);
  // Inside the corner of the site, which covers 489 to 585 in x and 592 to 688 in z. The column at
  // x = 482 and the row at z = 703 shut it in.
  match->add(0, test::type_tank, 504, 679);
  for (i32 column = 0; column < 7; ++column) {
    for (i32 row = 0; row < 7; ++row) {
      if (column < 2 || row > 4) match->add(0, test::type_tank, 435 + 47 * column, 468 + 47 * row);
    }
  }
  match->tick(30);
  // Counted once all tanks stand, so a begun factory would show as one more.
  const auto owned = (*match)->world.players[0].units_owned;
  issue_mobile_build(**match, builder, test::type_factory, at(537, 640), false, 0);
  EXPECT_TRUE(match->run_until([&] { return !head(builder) || head(builder)->kind != mobile_build; }, 6000));
  EXPECT_EQ((*match)->world.players[0].units_owned, owned);
}

// Each try ends elsewhere on the site, and he is sent another way.
TEST_F(Kickouts, ABuilderGivesUpWhereSomebodyTriesOneWayOutAfterAnother) {
  // A block of five by five, 42 units apart. The tanks centred at x 460 and 502 and z 440 and 482
  // stand on the site, with others around them on all sides.
  for (i32 i = 0; i < 25; ++i) match->add(0, test::type_tank, 418 + i % 5 * 42, 356 + i / 5 * 42);
  const u16 builder = match->add(0, test::type_builder, 582, 296);
  match->tick(30);
  const auto owned = (*match)->world.players[0].units_owned;
  issue_mobile_build(**match, builder, test::type_factory, at(482, 472), false, 0);
  EXPECT_TRUE(match->run_until([&] { return !head(builder) || head(builder)->kind != mobile_build; }, 12000));
  EXPECT_EQ((*match)->world.players[0].units_owned, owned);
}

}  // namespace zq::sim::match_runtime
