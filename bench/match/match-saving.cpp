// Saving a match of many units, for which the match stands still.
#include <benchmark/benchmark.h>

#include "data/persist/bank-image.h"
#include "data/persist/bank.h"
#include "saves/continuity.h"
#include "saves/saved-game.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/rules/scenario/scenario.h"

namespace zq {
namespace {

using namespace test;
namespace persist = data::persist;

// Half of the units are on their way.
std::unique_ptr<MatchFixture> many_units(u32 units) {
  MatchSetup setup = flat_setup(512);
  setup.players = 10;
  setup.kinds[type_tank].script->identity = 1;  // as every file has one
  // Ten players share the units in turn, and the one extra leaves room for a remainder: 1,000
  // units give each player a limit of 101.
  setup.units_per_player = static_cast<u16>(units / 10 + 1);
  auto match = std::make_unique<MatchFixture>(std::move(setup));
  for (u32 i = 0; i < units; ++i) {
    // Rows of 125 units, 64 world units apart: unit 130 is sixth in the second row, at x 420 and z
    // 164.
    const i32 x = 100 + static_cast<i32>(i % 125) * 64, z = 100 + static_cast<i32>(i / 125) * 64;
    const u16 unit = match->add(static_cast<u8>(i % 10), type_tank, x, z);
    if (i % 4 < 2) issue_ground_move(*(*match), unit, {(8000 - x) << 16, 0, (8000 - z) << 16}, false);
  }
  // The orders get 30 ticks to take effect, so that what is saved is a match in motion.
  match->tick(30);
  return match;
}

void saving(benchmark::State& state) {
  const auto match = many_units(static_cast<u32>(state.range(0)));
  for (auto _ : state) {
    // A new bank for each pass, so that nothing from the pass before is left in it. Making it is
    // part of the measured time.
    const auto bank = std::make_unique<persist::Bank>();
    persist::save_write_match(**match, *bank);
    persist::save_check_match(*bank);
    persist::save_read_continuity(*bank);
    const auto image = persist::bank_write_image(*bank, persist::saved_game_description, true);
    state.counters["MB"] = static_cast<double>(image.size()) * 1e-6;
  }
}
BENCHMARK(saving)->Arg(1000)->Arg(5000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zq

BENCHMARK_MAIN();
