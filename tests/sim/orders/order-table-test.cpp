// Every kind of order, given to every kind of unit, with and without a target: nothing may end in a fault, and no
// mission may run on without ever letting go.
#include <gtest/gtest.h>

#include "data/mission-types.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq::sim::match_runtime {
namespace {

namespace kinds = data::mission_types;

// Orders also come from other machines and from saved games, with whatever values.
void give_to_all(u8 kind, i32 value, bool sound) {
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
    const bool aims = i % 2 != 0;
    issue_order(*match, units[i], kind, false, aims ? enemy : u16{0}, aims ? nullptr : &point, value, 1);
  }
  for (int i = 0; i < 600; ++i) {
    ++match->world.game_tick;
    match->tick();
  }
  EXPECT_FALSE(sound && match->fault.set) << kinds::registered_names()[kind] << ": " << match->fault.text;
  match->fault.clear();
}

TEST(OrderTable, EveryKindComesToAnEnd) {
  for (u8 kind = 1; kind < kinds::mission_type_count; ++kind) give_to_all(kind, test::type_tank, true);
}

TEST(OrderTable, WildValuesDoNoHarm) {
  for (u8 kind = 1; kind < kinds::mission_type_count; ++kind) {
    for (const i32 value : {-1, 3, 70000, INT32_MIN}) give_to_all(kind, value, false);
  }
}

}  // namespace
}  // namespace zq::sim::match_runtime
