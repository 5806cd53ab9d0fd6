// Computer players play whole matches of the fixture game against someone who does nothing.
#include <gtest/gtest.h>

#include <algorithm>

#include "app/checks/headless-match.h"
#include "app/runtime/runtime.h"
#include "app/settings/settings-state.h"
#include "app/view/match-entry.h"
#include "assets/store/asset-store.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;

namespace {

i64 units_of(World& world, u8 player) {
  return std::ranges::count_if(player_units(world, world.players[player]),
                               [](const Unit& unit) { return unit.type_index != 0; });
}

}  // namespace

TEST(ComputerMatch, AComputerPlayerBeatsWhoeverDoesNothing) {
  constexpr u32 seeds = 10, longest_match = 60'000;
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
    World& world = runtime.match->world;
    u32 tick = 0;
    while (tick < longest_match && units_of(world, 0) && units_of(world, 1)) {
      step_match_simulation(runtime);
      ++tick;
    }
    EXPECT_EQ(units_of(world, 0), 0) << "seed " << seed << " after " << tick << " ticks";
    EXPECT_GT(units_of(world, 1), 0) << "seed " << seed;
  }
}
