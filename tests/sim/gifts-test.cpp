/*
 * Checks the limit on how many buildings may change hands at once, first in a running match and
 * then on the bare state behind it. The fixture gives player 0 six factories and shares them with
 * player 1 in batches, after which ticks bring the deferred ones across. The later tests call the
 * counting, queueing and saving functions directly with made-up ticks.
 */
#include "sim/match-runtime/units/gifts.h"

#include <gtest/gtest.h>

#include "data/match-rules.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/units/carry.h"

namespace zq::sim::match_runtime {
namespace {

constexpr i32 window = 100, delay = 60;

struct Gifts : test::MatchFixture {
  // Static because its result is an argument for the base class, before a Gifts exists. Up to 3
  // buildings within 100 ticks go over at once; a batch that would exceed this waits 60 ticks.
  static test::MatchSetup limited() {
    test::MatchSetup setup = test::flat_setup();
    setup.rules.sharing_structure_gift_rate_limit = {
        .on = true, .window_ticks = window, .immediate_max = 3, .defer_ticks = delay};
    return setup;
  }
  Gifts() : MatchFixture(limited()) {
    for (i32 i = 0; i < 6; ++i) factories.push_back(add(0, test::type_factory, 150 + 130 * i, 200));
    tick(2);
  }
  // What is shared between begin and end is judged as one batch, which goes or waits as a whole:
  // with 2 given, a batch of 2 makes 4 and both wait, though one would still fit.
  SharedGift give(std::initializer_list<int> which) {
    begin_share_gift(*match);
    for (const int i : which) share_gift_unit(*match, factories[static_cast<std::size_t>(i)], 1);
    return end_share_gift(*match);
  }
  // Counts whatever player 1 owns, tanks included.
  int given() {
    int count = 0;
    for (const zq::Unit& unit : match->state.units) count += unit.type_index != 0 && unit.player_id == 1;
    return count;
  }
  std::vector<u16> factories;
};

TEST(Gifts, TooManyBuildingsAtOnceFollowLater) {
  Gifts match;
  EXPECT_EQ(match.give({0, 1}).given, 2);
  EXPECT_EQ(match.given(), 2);
  const SharedGift late = match.give({2, 3});
  EXPECT_EQ(late.given, 0);
  EXPECT_EQ(late.deferred, 2);
  EXPECT_EQ(late.seconds, delay / 30);
  match.tick(delay - 1);
  EXPECT_EQ(match.given(), 2);
  match.tick(1);
  EXPECT_EQ(match.given(), 4);
  EXPECT_EQ(match.give({4, 5}).deferred, 2);
  match.tick(window);
  EXPECT_EQ(match.given(), 6);
}

// Two and one make the three allowed, so the next single one has to wait.
TEST(Gifts, AsManyAsAllowedGoAtOnceHoweverTheyAreShared) {
  Gifts match;
  EXPECT_EQ(match.give({0, 1}).given, 2);
  EXPECT_EQ(match.give({2}).given, 1);
  EXPECT_EQ(match.give({3}).deferred, 1);
  match.tick(window);
  EXPECT_EQ(match.given(), 4);
}

TEST(Gifts, UnitsAreGivenAtOnceAndWhatIsLostInTheMeantimeStaysLost) {
  Gifts match;
  const u16 tank = match.add(0, test::type_tank, 300, 700);
  match.tick(1);
  begin_share_gift(*match);
  share_gift_unit(*match, tank, 1);
  // The result counts buildings; the tank has gone over all the same, as the next line shows.
  EXPECT_EQ(end_share_gift(*match).given, 0);
  EXPECT_EQ(match.given(), 1);
  ASSERT_EQ(match.give({0, 1, 2, 3}).deferred, 4);
  // This factory changes hands by another route while it waits. The tank and four factories make
  // 5, so it must not be counted or handed over twice.
  transfer_unit(*match, match.factories[2], 1, nullptr);
  match.tick(delay);
  EXPECT_EQ(match.given(), 5);
}

TEST(Gifts, ABuildingFollowsWhenWhomItCarriesHasLeft) {
  Gifts match;
  const u16 tank = match.add(0, test::type_tank, 300, 700);
  match.tick(1);
  ASSERT_EQ(match.give({0, 1, 2, 3}).deferred, 4);
  set_carry_link(*match, tank, match.factories[1], 0, 1);
  match.tick(delay + 2);
  // The factory carrying the tank is held back beyond its time while the other three go. It is
  // tried again later and follows one tick after the tank is set down.
  EXPECT_EQ(match.given(), 3);
  set_down(*match, tank);
  match.tick(1);
  EXPECT_EQ(match.given(), 4);
  EXPECT_TRUE(lives(match.unit(tank)));
}

TEST(Gifts, ManySmallOnesAreStillCounted) {
  StructureGiftState state;
  constexpr i32 many = StructureGiftState::recent_capacity + 20;
  for (i32 tick = 0; tick < many; ++tick) note_structure_gift(state, tick, tick);
  // Tick t notes t buildings, so the total is 0 + 1 + ... + (many - 1). It has to stay exact
  // although 20 entries more than the list can hold were noted.
  EXPECT_EQ(recent_structure_gifts(state), many * (many - 1) / 2);
  EXPECT_EQ(state.recent.size(), StructureGiftState::recent_capacity);
  prune_structure_gifts(state, many, 5);
  // A window of 5 keeps ages 1 to 4, that is many - 1 down to many - 4; the entry that is exactly
  // 5 old goes.
  EXPECT_EQ(recent_structure_gifts(state), 4 * many - (1 + 2 + 3 + 4));
}

TEST(Gifts, OnlySoManyWait) {
  StructureGiftState state;
  const std::vector<StructureGift> many(StructureGiftState::gift_capacity - 5), more(8);
  EXPECT_EQ(defer_structure_gifts(state, 90, many), many.size());
  // Five places are left for eight gifts. The return value says how many were taken.
  EXPECT_EQ(defer_structure_gifts(state, 90, more), 5u);
  EXPECT_EQ(defer_structure_gifts(state, 90, more), 0u);
}

TEST(Gifts, SavedStateIsTakenBackWholeOrNotAtAll) {
  StructureGiftState state, other;
  note_structure_gift(state, 5, 3);
  const StructureGift gifts[] = {{1, 2, 0, 1}, {3, 2, 0, 1}};
  EXPECT_EQ(defer_structure_gifts(state, 90, gifts), 2u);
  const auto encoded = encode_structure_gifts(state);
  std::vector<u8> bytes(encoded.begin(), encoded.end());
  // 24 bytes and then six for each of the two gifts, 36 in all.
  EXPECT_EQ(bytes.size(), 8u + 8 + 8 + 2 * 6);
  ASSERT_TRUE(decode_structure_gifts(other, bytes));
  EXPECT_EQ(recent_structure_gifts(other), 3);
  StructureGift due[8];
  // The gifts are due at tick 90 itself, not before.
  EXPECT_EQ(take_due_structure_gifts(other, 89, due), 0u);
  EXPECT_EQ(take_due_structure_gifts(other, 90, due), 2u);
  EXPECT_EQ(due[1].unit.index, 3);

  for (const std::size_t place : {0u, 2u, 4u, 6u, 20u, 22u}) {  // counts and reserved words
    auto damaged = bytes;
    ++damaged[place];
    // Decodes into the state that is already filled, so a refusal must leave its count of 3 as it
    // was.
    EXPECT_FALSE(decode_structure_gifts(state, damaged)) << place;
  }
  bytes.pop_back();
  EXPECT_FALSE(decode_structure_gifts(state, bytes));
  EXPECT_EQ(recent_structure_gifts(state), 3);
}

}  // namespace
}  // namespace zq::sim::match_runtime
