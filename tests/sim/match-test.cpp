#include "sim/match-runtime/match.h"

#include <gtest/gtest.h>

#include "sim/match-fixture.h"

namespace zq::sim::match_runtime {

TEST(Match, TicksWithoutUnits) {
  test::MatchFixture match;
  match.tick(1000);
  EXPECT_EQ(match->world.game_tick, 1000);
}

}  // namespace zq::sim::match_runtime
