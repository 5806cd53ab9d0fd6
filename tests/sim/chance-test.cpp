// What the rules draw by chance: the match's own source, and the wind.
#include <gtest/gtest.h>

#include <random>

#include "sim/match-runtime/match-inputs.h"
#include "sim/rules/environment/world-environment.h"

namespace zq::sim {

using match_runtime::SharedRandom;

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
  fault.raise(std::string(300, 'x'));
  EXPECT_EQ(std::string(fault.text), std::string(191, 'x'));
}

TEST(Wind, TheSharedGeneratorIsTheUsualTwister) {
  world_environment::WindGenerator generator;
  seed_wind_generator(generator, 4711);
  std::mt19937 usual(4711);
  for (int i = 0; i < 1300; ++i) ASSERT_EQ(draw_wind_generator(generator), usual()) << i;
}

}  // namespace zq::sim
