// Ticks of a match on a map of 512 x 512 plots.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <cstdio>
#include <ctime>

#include "base/measures.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq {
namespace {

using namespace test;

constexpr i32 plots = 512;

// --- A battle: half of the units drive across the map, half fight each other ---

MatchSetup battlefield(u32 units) {
  MatchSetup setup = flat_setup(plots);
  // Walls with gaps, so that routes have to be found.
  for (i32 column : {170, 171, 340, 341}) {
    for (i32 row = 0; row < plots; ++row) {
      if (row % 64 >= 16) setup.map.attributes[static_cast<u32>(row * plots + column)].height = 200;
    }
  }
  setup.units_per_player = static_cast<u16>(units / 2 + 1);
  setup.kinds[type_tank].definition.max_damage = 30000;  // the fight lasts
  return setup;
}

std::size_t allocated() {
  const struct mallinfo2 heap = mallinfo2();
  return heap.uordblks + heap.hblkhd;
}

struct Battle {
  explicit Battle(u32 units) : before(allocated()), match(battlefield(units)) {
    for (u32 i = 0; i < units / 2; ++i) {
      const u8 player = i % 2;
      const i32 row = static_cast<i32>(i / 2 % 125), column = static_cast<i32>(i / 250);
      // Those who travel start in the west and the east; those who fight stand in two lines in the middle.
      const i32 z = (row * 4 + 6) * plot_size, x = (player ? plots - 8 - column * 4 : 8 + column * 4) * plot_size;
      const u16 traveller = match.add(player, type_tank, x, z);
      issue_patrol(*match, traveller, {(plots * plot_size - x) * 65536, 0, z * 65536}, false);
      match.add(player, type_tank, (plots / 2 + (player ? 4 + column * 3 : -4 - column * 3)) * plot_size, z);
    }
    bytes = allocated() - before;
  }

  std::size_t before;
  MatchFixture match;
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

// --- Ten armies: standing, on their way, looking for targets that they can't reach, and fighting ---

constexpr u8 players = 10;
constexpr i32 camp = 1600;  // world units

enum class Scene : i64 { peace, march, standoff, war };

std::unique_ptr<MatchFixture> crowd(Scene scene, u16 units_each) {
  const i32 columns = units_each > 500 ? 40 : 25, spacing = camp / columns;
  MatchSetup setup = flat_setup(plots);
  setup.players = players;
  setup.units_per_player = units_each;
  FixtureKind& tank = setup.kinds[type_tank];
  tank.definition.max_damage = 30000;  // nobody leaves early
  if (scene < Scene::standoff) tank.definition.unit_flags &= ~unit_flag_fire_order;
  if (scene == Scene::standoff) {
    tank.definition.unit_flags &= ~unit_flag_move_order;
    setup.weapons[0].range = 10;
  }
  auto match = std::make_unique<MatchFixture>(std::move(setup));
  for (u8 player = 0; player < players; ++player) {
    // Camps lie in two rows, and in a war so close that enemies stand among each other.
    const i32 distance = scene >= Scene::standoff ? camp / 4 : camp;
    const i32 left = 100 + player % 5 * distance, top = 100 + player / 5 * distance * 2;
    for (i32 i = 0; i < units_each; ++i) {
      const u16 unit = match->add(player, i % 10 ? type_tank : type_builder, left + i % columns * spacing + player * 6,
                                  top + i / columns * spacing + player * 6);
      if (unit != 0 && scene == Scene::march) {
        issue_ground_move(*(*match), unit, {(8000 - left - i % columns * spacing) << 16, 0, (8000 - top) << 16}, false);
      }
    }
  }
  match->tick(60);
  return match;
}

void tick_match(benchmark::State& state) {
  auto match = crowd(static_cast<Scene>(state.range(0)), static_cast<u16>(state.range(1) / players));
  double slowest = 0;
  for (auto _ : state) {
    const double start = processor_milliseconds();
    match->tick();
    slowest = std::max(slowest, processor_milliseconds() - start);
  }
  state.counters["slowest_ms"] = slowest;
  i64 alive = 0;
  for (const zq::Unit& unit : (*match)->state.units) alive += unit.type_index != 0;
  state.counters["units"] = static_cast<double>(alive);
  state.counters["shots"] = (*match)->world.projectile_count;
}
BENCHMARK(tick_match)
    ->ArgNames({"scene", "units"})
    ->ArgsProduct({{static_cast<i64>(Scene::peace), static_cast<i64>(Scene::march), static_cast<i64>(Scene::standoff),
                    static_cast<i64>(Scene::war)},
                   {5000, 15000}})
    ->Iterations(600)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zq

BENCHMARK_MAIN();
