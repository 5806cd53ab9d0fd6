// What the rules draw by chance: the match's own source, the wind, and meteors. And what of it belongs to the future.
#include <gtest/gtest.h>

#include <random>

#include "sim/match-runtime/match-inputs.h"
#include "sim/rules/environment/world-environment.h"
#include "sim/rules/rule-state.h"

namespace zq::sim {

using match_runtime::SharedRandom;

// Checks the random draws, the wind, the meteors, the fault text and the register of rule states
// on small values built by hand, without a running match. Each test stands alone. This first one
// wants bounds of 0, 1 and 0x80000000 to give 0 and leave the word as it was. Then it follows the
// well-known generator with multiplier 16807 from seed 1: one draw and 9999 more have to end at
// its published check value.
TEST(SharedRandom, DrawsAsPeersDo) {
  SharedRandom random{1};
  for (u32 bound : {0u, 1u, 0x80000000u}) {
    EXPECT_EQ(random.bounded(bound), 0u) << bound;
    EXPECT_EQ(random.word, 1u) << bound;
  }
  EXPECT_EQ(random.bounded(2147483647), 16807u);
  for (u32 i = 1; i < 10000; ++i) random.bounded(2);
  EXPECT_EQ(random.word, 1043618065u);
}

// These seeds lead to a word from which every draw would repeat the last.
TEST(SharedRandom, NoSeedFreezesIt) {
  // Multiplying by 16807 and taking the remainder by 2147483647 turns 0 into 0 again, so such a
  // word would stay put. Two draws in a row that differ show that seeding went round it.
  for (u32 seed : {0x191D6A8Cu, 0x191D6A8Du, 0xE6E29572u, 0xE6E29573u}) {
    SharedRandom random = SharedRandom::seeded(seed);
    const u32 first = random.bounded(0x7FFFFFFF);
    EXPECT_NE(random.bounded(0x7FFFFFFF), first) << seed;
  }
}

TEST(MatchFault, TheFirstStays) {
  match_runtime::MatchFault fault;
  fault.raise("first", "with more");
  fault.raise("second");
  EXPECT_STREQ(fault.text, "first: with more");
  fault.clear();
  // Taken because of the clear before it. The text is cut to 191 characters, which with the ending
  // zero makes 192.
  fault.raise(std::string(300, 'x'));
  EXPECT_EQ(std::string(fault.text), std::string(191, 'x'));
}

TEST(Wind, TheSharedGeneratorIsTheUsualTwister) {
  world_environment::WindGenerator generator;
  seed_wind_generator(generator, 4711);
  std::mt19937 usual(4711);
  // The twister renews its 624 words at once, so 1300 draws go through two whole blocks and into a
  // third. An error in the renewal would show there and not in the first few numbers.
  for (int i = 0; i < 1300; ++i) ASSERT_EQ(draw_wind_generator(generator), usual()) << i;
}

// As a saved game may bring it.
TEST(Wind, AGeneratorIsTakenOverOnlyWhole) {
  // 624 means that all words are used up and the next draw renews them, which is allowed; 625
  // would lie past the end.
  for (const auto& [index, seeded, valid] : {std::tuple{624u, 1u, true}, {625u, 1u, false}, {624u, 2u, false}}) {
    EXPECT_EQ(world_environment::wind_generator_valid({.seeded = seeded, .index = index}), valid);
  }
}

TEST(Wind, IsSharedByWhoeverPlaysFirst) {
  const struct {
    const char* what;
    u32 active, setup_index, state;
    i32 network_id;
    u32 seed;
  } cases[] = {{"a person", 1, 1, 1, 1, 1},
               {"a person without a number", 1, 1, 1, 0, 77},
               {"an empty seat", 0, 1, 1, 1, 5},
               {"a seat without a setup", 1, 0, 1, 1, 5},
               {"a computer", 1, 1, 2, 1, 5}};
  for (const auto& c : cases) {
    World world;
    world.players[0].active = static_cast<u8>(c.active);
    world.players[0].setup_index = c.setup_index;
    world.players[0].network_id = c.network_id;
    world.setups[0].state = static_cast<u8>(c.state);
    // The second player is a proper person with number 5, so 5 shows that the first was passed
    // over. A person without a number isn't passed over: the 77 handed in is used instead.
    // setup_index counts from 1, and 0 stands for none.
    world.players[1].active = 1;
    world.players[1].setup_index = 2;
    world.players[1].network_id = 5;
    world.setups[1].state = 1;
    EXPECT_EQ(world_environment::shared_wind_seed(world, 77), c.seed) << c.what;
  }
}

TEST(Wind, MayHaveOneSpeedOnly) {
  // Equal limits leave a range of width 0, which must still give a speed.
  world_environment::WindState state{.min_speed = 500, .max_speed = 500, .now = 10};
  world_environment::WindGenerator generator;
  EXPECT_EQ(initialize_shared_wind(state, generator, 7), world_environment::WindRefresh::changed);
  EXPECT_EQ(state.speed, 500);
}

TEST(Wind, ReachesTheWorldOnlyWhenItCouldBeDrawn) {
  struct Draws final : world_environment::WindRandomHost {
    u32 lcg_rand_15() override { return draw; }
    u32 shared_random(u32) override { return 100; }
    u32 draw = 0;
  } draws;
  // 32767 is the greatest number of 15 bits and is accepted: 500 and the 100 from shared_random
  // make 600. One more is refused, and the world keeps its 0.
  for (const auto& [draw, speed] : {std::pair{32767u, 600}, {32768u, 0}}) {
    World world;
    world.min_wind_speed = 500;
    world.game_tick = 10;
    draws.draw = draw;
    initialize_wind(world, draws);
    EXPECT_EQ(world.wind_speed, speed);
  }
}

TEST(Meteors, ComeFromBesideTheirTarget) {
  World world;
  world.width_cells = 40;
  world.height_cells = 60;
  world.game_tick = 1000;
  world_environment::MeteorState state{.duration = 90, .interval = 300};
  world_environment::MeteorHost host;
  // Half of 32768, so a width of 40 gives column 20 and a height of 60 gives row 30. The strike
  // lasts from tick 1000 to 1090, and the next comes 300 after its end, at 1390.
  host.random = [](void*) { return 16384; };  // the middle of everything
  start_meteor_strike(state, world, host);
  EXPECT_EQ(state.target_column, 20);
  EXPECT_EQ(state.target_row, 30);
  EXPECT_EQ(state.start_column, 20 + 15 - 15);
  EXPECT_EQ(state.start_row, 30 + 5 - 15);
  EXPECT_EQ(state.strike_end, 1090);
  EXPECT_EQ(state.next_strike, 1390u);
}

TEST(RuleState, HoldsSixteenNames) {
  match_runtime::RuleState registry;
  const std::string too_long(24, 'a');
  EXPECT_FALSE(add_rule_state(registry, {.name = ""}));
  EXPECT_FALSE(add_rule_state(registry, {.name = too_long.c_str()}));
  // Skipping one letter leaves 23, the longest name that fits. The same name again is refused on
  // the next line.
  EXPECT_TRUE(add_rule_state(registry, {.name = too_long.c_str() + 1}));
  EXPECT_FALSE(add_rule_state(registry, {.name = too_long.c_str() + 1}));
  std::vector<std::string> names;
  // Sixteen names, b to q. They are all made before the first is handed over, because a growing
  // vector moves its strings and pointers to them would go stale.
  for (char c = 'b'; c < 'r'; ++c) names.emplace_back(1, c);
  for (std::size_t i = 0; i < names.size(); ++i) {
    // The long name already holds one of the sixteen places, so fifteen more fit and the one at
    // index 15 is refused.
    EXPECT_EQ(add_rule_state(registry, {.name = names[i].c_str()}), i < 15) << i;
  }
}

}  // namespace zq::sim
