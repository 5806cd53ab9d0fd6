/*
 * Sends two units of different players across the map at the same time and lets the match run
 * until both are near their goals, for at most 900 ticks.
 */
#include <gmock/gmock.h>

#include "data/mission-types.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::sim::match_runtime {
namespace {

using test::MatchFixture;

FixedVec3 at(i32 x, i32 z) { return {x << 16, 0, z << 16}; }

// A square and not a circle: each axis may be off by 24 whole units, after the fraction is shifted
// away.
bool stands_near(const zq::Unit& unit, i32 x, i32 z) {
  return std::abs((unit.x >> 16) - x) <= 24 && std::abs((unit.z >> 16) - z) <= 24;
}

TEST(MatchMovement, UnitsGoWhereTheyAreSent) {
  MatchFixture match;
  const u16 tank = match.add(0, test::type_builder, 200, 200), other = match.add(1, test::type_builder, 700, 700);
  ASSERT_TRUE(tank && other);
  match.tick(60);
  issue_ground_move(*match, tank, at(600, 300), false);
  issue_ground_move(*match, other, at(300, 600), false);
  EXPECT_TRUE(match.run_until(
      [&] { return stands_near(match.unit(tank), 600, 300) && stands_near(match.unit(other), 300, 600); }, 900));
}

}  // namespace
}  // namespace zq::sim::match_runtime
