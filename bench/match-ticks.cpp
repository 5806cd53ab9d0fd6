// A battle on a map of 512 x 512 plots: half of the units drive across it, half fight each other.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <cstdio>
#include <ctime>

#include "sim/match-fixture.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/trace-recorder.h"

namespace zq {
namespace {

constexpr i32 plots = 512, plot = 16;

test::MatchSetup battlefield(u32 units) {
  test::MatchSetup setup = test::flat_setup();
  formats::tnt::Map& map = setup.map;
  map.width = map.height = plots;
  map.tiles_across = map.tiles_down = plots / 2;
  map.tile_map.assign(map.tiles_across * map.tiles_down, 0);
  map.attributes.assign(plots * plots, {.height = 20});
  // Walls with gaps, so that routes have to be found.
  for (i32 column : {170, 171, 340, 341}) {
    for (i32 row = 0; row < plots; ++row) {
      if (row % 64 >= 16) map.attributes[static_cast<u32>(row * plots + column)].height = 200;
    }
  }
  setup.units_per_player = static_cast<u16>(units / 2 + 1);
  setup.kinds[test::type_tank].definition.max_damage = 30000;  // the fight lasts
  return setup;
}

struct Battle {
  explicit Battle(u32 units) : before(mallinfo2().uordblks), match(battlefield(units)) {
    for (u32 i = 0; i < units / 2; ++i) {
      const u8 player = i % 2;
      const i32 row = static_cast<i32>(i / 2 % 125), column = static_cast<i32>(i / 250);
      // Those who travel start in the west and the east; those who fight stand in two lines in the middle.
      const i32 z = (row * 4 + 6) * plot, x = (player ? plots - 8 - column * 4 : 8 + column * 4) * plot;
      const u16 traveller = match.add(player, test::type_tank, x, z);
      match->issue_patrol(traveller, {(plots * plot - x) * 65536, 0, z * 65536}, false);
      match.add(player, test::type_tank, (plots / 2 + (player ? 4 + column * 3 : -4 - column * 3)) * plot, z);
    }
    bytes = mallinfo2().uordblks - before;
  }

  std::size_t before;
  test::MatchFixture match;
  std::size_t bytes = 0;
};

// Of this thread, so that other programs on the machine don't count.
double processor_milliseconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) * 1e-6;
}

void match_ticks(benchmark::State& state) {
  const u32 units = static_cast<u32>(state.range(0));
  Battle battle(units);
  double slowest = 0;
  i32 slowest_tick = 0;
  for (auto _ : state) {
    const double start = processor_milliseconds();
    battle.match.tick();
    const double taken = processor_milliseconds() - start;
    if (taken > slowest) {
      slowest = taken;
      slowest_tick = battle.match->world.game_tick;
    }
  }
  // The same on every machine, whatever compiled it.
  std::vector<sim::trace::UnitSide> sides(battle.match->world.unit_count);
  const auto digest = sim::match_runtime::match_tick_digest(*battle.match, sides);
  char label[32];
  std::snprintf(label, sizeof label, "digest %016llx",
                static_cast<unsigned long long>(digest[sim::trace::Section::total].value));
  state.SetLabel(label);
  state.counters["ticks_per_second"] = benchmark::Counter(1, benchmark::Counter::kIsIterationInvariantRate);
  state.counters["slowest_ms"] = slowest;
  state.counters["slowest_tick"] = slowest_tick;
  state.counters["bytes_per_unit"] = static_cast<double>(battle.bytes / units);
}
BENCHMARK(match_ticks)->Arg(500)->Arg(2000)->Arg(5000)->Iterations(1800)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zq

BENCHMARK_MAIN();
