// Computer players play whole matches of the fixture game, against someone who does nothing and each other.
#include <gtest/gtest.h>

#include <algorithm>

#include "../quiet-program.h"
#include "app/core/options/options.h"
#include "app/match/match-clock.h"
#include "app/match/view/match-entry.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/settings/next-game.h"
#include "checks/headless/headless-match.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"

using namespace zq;
using namespace zq::app;

namespace {

struct ComputerMatch : testing::Test, QuietProgram {
  static constexpr u32 seeds = 10;

  // The program has to run before the skirmish can seat anyone. Later matches reuse these seats,
  // so a test may change a slot's controller before it calls start.
  ComputerMatch() {
    QuietProgram::start();
    start_benchmark_skirmish(*runtime);  // seats the two players
  }
  const sim::match_runtime::Match& start(u32 seed, const char* map = nullptr) {
    // Ends the match before it and begins another with this seed. Without a map the chosen one
    // stays. The reference belongs to the new match and should not be used after the next start.
    runtime->options.seed = seed;
    leave_match(*runtime);
    if (map) {
      select_map(*runtime, map);
      map_player_capacity(*runtime, 2);
    }
    start_skirmish(*runtime, run_unit_limit(*runtime));
    enter_match_view(*runtime);
    return *runtime->match;
  }
  bool one_wins() {
    constexpr u32 an_hour = 108'000;
    // At 30 ticks a second an hour is 3,600 * 30 = 108,000 ticks. Units are counted before each
    // step, and the first side found with none ends the wait; false means that both still had
    // units when the time ran out.
    for (u32 tick = 0; tick < an_hour; ++tick) {
      if (!units_of(0) || !units_of(1)) return true;
      step_match_simulation(*runtime);
    }
    return false;
  }
  std::ptrdiff_t units_of(u8 player) const {
    // Entries with type 0 are empty places in the array and must not count as units.
    return std::ranges::count_if(runtime->match->state.units,
                                 [player](const Unit& unit) { return unit.type_index && unit.player_id == player; });
  }
};

}  // namespace

TEST_F(ComputerMatch, OneOfTwoComputerPlayersWinsOnEveryMapWithinAnHour) {
  // Slot 0 is otherwise the player who does nothing. The change has to come before start, which
  // reads the seats.
  frontend_session(*runtime).skirmish.slots[0].controller = controller::computer;
  for (const char* map :
       {"escarpment", "fjord", "gravel", "hundred reefs", "inlet v1.2", "junction", "knoll", "lowland", "mesa",
        "narrows", "oxbow", "passage", "quarry", "riverford", "sickle bay", "twin passes"}) {
    start(1, map);
    EXPECT_TRUE(one_wins()) << map;
  }
}

TEST_F(ComputerMatch, AComputerPlayerCrossesSeaRiverAndRidge) {
  // 60,000 ticks are a little over 33 minutes. If nothing is decided by then the outcome is still
  // 0, and the comparison with defeat fails.
  constexpr u32 longest_match = 60'000;
  constexpr i32 defeat = 2;
  for (const char* map : {"hundred reefs", "riverford", "sickle bay", "twin passes"}) {
    const auto& match = start(7, map);
    for (u32 tick = 0; tick < longest_match && match.contest->outcome == 0; ++tick) step_match_simulation(*runtime);
    EXPECT_EQ(match.contest->outcome, defeat) << map;
  }
}

TEST_F(ComputerMatch, AComputerPlayerBeatsWhoeverDoesNothing) {
  constexpr u32 longest_match = 60'000;
  constexpr i32 defeat = 2;  // of the player on this machine, who does nothing
  for (u32 seed = 1; seed <= seeds; ++seed) {
    const auto& match = start(seed);
    u32 tick = 0;
    // The tick is declared outside the loop so that a failure can tell how long the match ran.
    for (; tick < longest_match && match.contest->outcome == 0; ++tick) step_match_simulation(*runtime);
    EXPECT_EQ(match.contest->outcome, defeat) << "seed " << seed << " after " << tick << " ticks";
  }
}

TEST_F(ComputerMatch, AComputerPlayerAttacksWithinFiveMinutesOnMedium) {
  constexpr u32 five_minutes = 9'000;
  for (u32 seed = 1; seed <= seeds; ++seed) {
    const auto& match = start(seed);
    ASSERT_EQ(match.world.ai_difficulty, 1);
    // A reference into the live state, so the loop sees the health change; the copy below keeps
    // the value from the start. Any loss of health counts as the attack.
    const Unit& commander = *std::ranges::find_if(
        match.state.units, [](const Unit& unit) { return unit.type_index && unit.player_id == 0; });
    const auto health = commander.health;
    u32 tick = 0;
    // Five minutes are 5 * 60 * 30 = 9,000 ticks. Reaching that number means that the commander
    // was not hurt in time.
    for (; tick < five_minutes && commander.health >= health; ++tick) step_match_simulation(*runtime);
    EXPECT_LT(tick, five_minutes) << "seed " << seed;
  }
}

TEST_F(ComputerMatch, OneOfTwoComputerPlayersWinsWithinAnHour) {
  frontend_session(*runtime).skirmish.slots[0].controller = controller::computer;
  for (u32 seed = 1; seed <= seeds; ++seed) {
    start(seed);
    EXPECT_TRUE(one_wins()) << "seed " << seed;
  }
}
