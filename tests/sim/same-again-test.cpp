// The same orders lead to the same match, to the last bit.
#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "base/game-loop.h"
#include "saves/saved-state-hash.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/digests/future-state.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::sim::match_runtime {

namespace {

// One digest is kept for each tick, so that a failure can name the first tick at which two runs
// part; the words and the hash are taken once, after the last tick.
struct Played {
  std::vector<trace::TickDigest> ticks;
  std::vector<u32> future;
  u64 hash = 0;
};

// Two players build, move and fight.
Played play(u32 ticks) {
  test::MatchFixture match(test::ridge_setup());
  const u16 builder = match.add(0, test::type_builder, 200, 200);
  const u16 factory = match.add(1, test::type_factory, 800, 700);
  issue_mobile_build(*match, builder, test::type_factory, {320 * 65536, 20 * 65536, 320 * 65536}, false, 0);
  queue_factory_build(*match, factory, test::type_tank, 3);
  for (i32 i = 0; i < 6; ++i) {
    const u16 tank = match.add(0, test::type_tank, 100 + 48 * i, 120);
    issue_patrol(*match, tank, {880 * 65536, 0, (600 + 40 * i) * 65536}, false);
    match.add(1, i % 2 ? test::type_aircraft : test::type_tank, 700 + 40 * i, 600);
  }
  Played run;
  // Sized after the last unit of the opening scene was added, and handed to the digest again on
  // each tick.
  std::vector<trace::UnitSide> sides(match->world.unit_count);
  for (u32 i = 0; i < ticks; ++i) {
    match.tick();
    run.ticks.push_back(match_tick_digest(*match, sides));
  }
  run.future = future_state_words(*match);
  run.hash = trace::match_state_hash(*match, {}, 0, 0, nullptr);
  return run;
}

}  // namespace

TEST(SameAgain, OtherAddressesChangeNothing) {
  constexpr u32 ticks = 1500;
  const Played first = play(ticks);
  std::vector<std::unique_ptr<char[]>> elsewhere;
  // The sizes grow by a third from 16 and run 16, 21, 28, 37 and so on. The blocks stay held while
  // the second match runs, so that its memory tends to lie elsewhere and a result that hangs on an
  // address can show.
  for (u32 size = 16; size < 100000; size += size / 3) elsewhere.push_back(std::make_unique<char[]>(size));
  const Played second = play(ticks);
  for (u32 tick = 0; tick < ticks; ++tick) {
    for (u32 i = 0; i < trace::section_count; ++i) {
      const auto section = static_cast<trace::Section>(i);
      // Stops at the first section that differs, since later ones would mostly be consequences.
      ASSERT_EQ(first.ticks[tick][section].value, second.ticks[tick][section].value)
          << "tick " << tick + 1 << ", " << trace::section_name(section);
    }
  }
  EXPECT_EQ(first.future, second.future);
  EXPECT_EQ(first.hash, second.hash);
  // Two matches in which nothing happens would be equal too, so the units must have changed
  // between the first and the last tick.
  EXPECT_NE(first.ticks.back()[trace::Section::units].value, first.ticks.front()[trace::Section::units].value);
}

}  // namespace zq::sim::match_runtime
