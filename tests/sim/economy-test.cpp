/*
 * Checks how a player's resources are settled: stores and income pay what is owed, what is left is
 * kept up to the storage limit, and cloaks are raised or dropped by what can be paid. Household
 * empties player 0's stores and settles on demand without ticks, so a test can put exact amounts
 * into the staging record or on a unit. The last test runs real ticks to check how often settling
 * happens.
 */
#include <gtest/gtest.h>

#include "sim/match-fixture.h"
#include "sim/rules/economy/match-economy.h"
#include "sim/rules/economy/unit-activation.h"

namespace zq::test {
namespace {

constexpr u8 active = 1, cloaked = 4;

// A match whose first player settles when the test says so.
struct Household : MatchFixture {
  explicit Household(MatchSetup given = flat_setup()) : MatchFixture(std::move(given)) {
    player.energy = player.metal = 0;
  }
  void settle() { update_player_economy(*match, 0); }

  // Both refer into the match of the base class, which is built before them. Amounts put into
  // staging wait there until settle().
  zq::Player& player = match->world.players[0];
  EconomyRecord& staging = match->world.staging_blocks[0];
};

TEST(Economy, PaysOldDebtsBeforeNewGrants) {
  Household home;
  home.player.energy = 100;
  home.player.start_storage_granted = 1;
  home.player.start_energy_storage = 500;
  ResourceBlock& energy = home.staging.energy;
  // 100 in store and 20 produced make 120. The old debt of 30 goes first, leaving 90 for the 100
  // granted, and the missing 10 become the new debt.
  energy.produced = 20;
  energy.unpaid = 30;
  energy.granted = 100;
  energy.requested = 130;
  home.settle();
  EXPECT_EQ(home.player.energy, 0);
  EXPECT_FLOAT_EQ(energy.unpaid, 10);  // 90 of 100 paid
  EXPECT_EQ(energy.granted, 0);
  EXPECT_EQ(energy.last_requested, 130);
  EXPECT_EQ(home.player.energy_requested, 130);
  EXPECT_EQ(home.player.energy_produced_total, 20);
  EXPECT_EQ(home.player.energy_storage, 500);
}

TEST(Economy, WastesWhatDoesNotFit) {
  Household home;
  home.add(0, type_factory, 400, 400);  // stores 100
  home.staging.metal.produced = 130;
  home.settle();
  EXPECT_EQ(home.player.metal, 100);
  EXPECT_EQ(home.player.metal_wasted_total, 40);  // the factory makes 10
}

// What structures of some kind yield in one settlement.
TEST(Economy, StructuresYieldWhatTheyAreFor) {
  struct Yield {
    f32 energy, metal;
  };
  const struct {
    const char* what;
    void (*change)(data::unit_definitions::UnitDefinition&);
    // Unpaid energy on the plant itself. It stops the metal maker, but neither the tidal plant nor
    // a plain energy_make.
    f32 debt;
    bool running;
    Yield yield;
  } cases[] = {
      {"solar plant", [](auto& d) { d.energy_use = -20; }, 0, true, {20, 0}},
      {"switched off", [](auto& d) { d.energy_use = -20; }, 0, false, {0, 0}},
      {"metal maker", [](auto& d) { d.energy_use = 60, d.makes_metal = 2; }, 0, true, {0, 2}},
      {"metal maker in debt", [](auto& d) { d.energy_use = 60, d.makes_metal = 2; }, 1, true, {0, 0}},
      {"tidal plant", [](auto& d) { d.tidal_generator = 2; }, 0, true, {20, 0}},
      {"tidal plant in debt", [](auto& d) { d.tidal_generator = 2; }, 1, true, {20, 0}},
      {"makes energy anyway", [](auto& d) { d.energy_make = 5; }, 1, false, {5, 0}},
  };
  for (const auto& c : cases) {
    MatchSetup setup = flat_setup();
    auto& definition = setup.kinds[type_factory].definition;
    // Clears the factory's usual yield, so that only the row's change can produce anything. This
    // must come first, as one row sets energy_make itself.
    definition.energy_make = definition.metal_make = 0;
    c.change(definition);
    Household home(std::move(setup));
    zq::Unit& plant = home.unit(home.add(0, type_factory, 400, 400));
    plant.activation = c.running ? active : u8{0};
    plant.economy.energy.unpaid = c.debt;
    home.settle();
    EXPECT_EQ(home.player.energy_produced, c.yield.energy) << c.what;
    EXPECT_EQ(home.player.metal_produced, c.yield.metal) << c.what;
  }
}

TEST(Economy, CloaksFallWhenTheyCannotBePaid) {
  MatchSetup setup = flat_setup();
  setup.kinds[type_builder].definition.cloak_cost = 12.9f;
  Household home(std::move(setup));
  zq::Unit& spy = home.unit(home.add(0, type_builder, 400, 400));
  spy.state_flags |= unit_state::cloak_wanted;
  home.player.start_storage_granted = 1;
  home.player.start_energy_storage = 500;
  // The cost of 12.9 is cut down to 12: a store of 12 pays it and ends at 0, while 11 is too
  // little.
  home.player.energy = 12;
  home.settle();
  EXPECT_TRUE(spy.activation & cloaked);
  EXPECT_EQ(home.player.energy, 0);
  home.player.energy = 11;
  home.settle();
  EXPECT_FALSE(spy.activation & cloaked);
  home.player.energy = 100;
  // Energy is plentiful now, so the exposure until tick 50 is what keeps the cloak down.
  spy.exposed_until = 50;
  home.settle();
  EXPECT_FALSE(spy.activation & cloaked);
}

TEST(UnitActivation, OnlyAPlayersOwnUnitsAreMarkedAsSeen) {
  using namespace sim::unit_activation;
  // Unit 0 is owned and selected, unit 1 only selected, unit 2 only owned. The extra 1 is an
  // unrelated flag that must survive both calls.
  ListedUnit units[] = {{0, unit_state::cycle_current | 1}, {1, 1}, {0, 1}};
  const u16 selected[] = {0, 1};
  mark_owned_selection(units, selected, 0);
  EXPECT_EQ(units[0].state_flags, unit_state::cycle_seen | 1);
  EXPECT_EQ(units[1].state_flags, 1u);
  EXPECT_EQ(units[2].state_flags, 1u);
  clear_cycle_marks(units);
  EXPECT_EQ(units[0].state_flags, 1u);
}

TEST(Economy, GoesRoundOnceASecond) {
  MatchFixture match;
  match.add(0, type_factory, 400, 400);
  match.add(1, type_factory, 800, 800);  // once the match is decided, nobody earns anything
  // Zeroed so that the final 40 is income alone. It stays below the 100 a factory stores, so none
  // is wasted.
  match->world.players[0].metal = 0;
  match.tick(95);
  EXPECT_EQ(match->world.players[0].metal_produced_total, 40);  // at 1, 31, 61 and 91, 10 each
  EXPECT_EQ(match->world.players[0].metal, 40);
}

}  // namespace
}  // namespace zq::test
