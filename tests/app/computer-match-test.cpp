// Computer players play whole matches of the fixture game against someone who does nothing.
#include <gtest/gtest.h>

#include "app/checks/headless-match.h"
#include "app/runtime/runtime.h"
#include "app/settings/settings-state.h"
#include "app/view/match-entry.h"
#include "assets/store/asset-store.h"
#include "sim/match-runtime/match.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;

TEST(ComputerMatch, AComputerPlayerBeatsWhoeverDoesNothing) {
  constexpr u32 seeds = 10, longest_match = 60'000;
  constexpr i32 defeat = 2;  // of the player on this machine, who does nothing
  test::TemporaryFolder folder;
  AssetStore assets{test::program_folder() / "Content", 10'000};
  assets.discover("", {});
  Options options;
  options.game_dir = test::program_folder() / "Content";
  options.preferences_file = folder / "preferences.conf";
  options.mute = options.unattended = options.fixed_clock = true;
  Runtime runtime(std::move(options), assets, Extension{}, nullptr, nullptr, nullptr);
  start_benchmark_skirmish(runtime);  // seats the two players

  for (u32 seed = 1; seed <= seeds; ++seed) {
    runtime.options.seed = seed;
    leave_match(runtime);
    start_skirmish(runtime, run_unit_limit(runtime));
    enter_match_view(runtime);
    const auto& match = *runtime.match;
    u32 tick = 0;
    for (; tick < longest_match && match.outcome == 0; ++tick) step_match_simulation(runtime);
    EXPECT_EQ(match.outcome, defeat) << "seed " << seed << " after " << tick << " ticks";
  }
}
