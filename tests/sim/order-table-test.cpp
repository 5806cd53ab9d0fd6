// Every kind of order, given to every kind of unit, with and without a target: nothing may end in a fault, and no
// mission may run on without ever letting go.
#include <gtest/gtest.h>

#include "data/mission-types.h"
#include "sim/match-fixture.h"

namespace zq::sim::match_runtime {
namespace {

namespace kinds = data::mission_types;

TEST(OrderTable, EveryKindComesToAnEnd) {
  for (u8 kind = 1; kind < kinds::mission_type_count; ++kind) {
    test::MatchFixture match;
    std::vector<u16> units;
    for (const u16 type : {test::type_builder, test::type_tank, test::type_factory, test::type_aircraft}) {
      units.push_back(match.add(0, type, 200 + 120 * type, 300));
      units.push_back(match.add(0, type, 200 + 120 * type, 500));
    }
    const u16 enemy = match.add(1, test::type_builder, 800, 800);
    const FixedVec3 point{600 << 16, 20 << 16, 600 << 16};
    match.tick(2);
    for (std::size_t i = 0; i < units.size(); ++i) {
      const bool aims = i % 2 != 0, moves = match->ground_runtimes[units[i]] != nullptr;
      if (kind == kinds::move_ground && !moves) continue;  // buildings are given a rally point
      match->issue_order(units[i], kind, false, aims ? enemy : u16{0}, aims ? nullptr : &point, test::type_tank, 1);
    }
    match.tick(600);
    ASSERT_FALSE(match->fault.set) << kinds::registered_names()[kind] << ": " << match->fault.text;
  }
}

}  // namespace
}  // namespace zq::sim::match_runtime
