// What a match between machines costs: bytes on the wire, and time for telling and mirroring.
#include <benchmark/benchmark.h>

#include <ctime>

#include "netgame/linked-matches.h"

namespace zq {
namespace {

using namespace test;

constexpr i32 plots = 512, plot = 16;

double processor_milliseconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) * 1e-6;
}

// Allies, so that nobody shoots. Walls with gaps make routes of many legs.
std::unique_ptr<LinkedMatches> armies(u8 machines, i32 each, u16 type, bool moving) {
  MatchSetup setup = flat_setup(plots);
  for (i32 column = 40; column < plots; column += 40) {
    for (i32 row = 0; row < plots; ++row) {
      if ((row + column) % 32 >= 12) setup.map.attributes[static_cast<u32>(row * plots + column)].height = 200;
    }
  }
  setup.units_per_player = static_cast<u16>(each);
  auto all = std::make_unique<LinkedMatches>(machines, setup);
  for (u8 m = 0; m < machines; ++m) {
    for (u8 other = 0; other < machines; ++other) net_match_send_alliance((*all)[m].net, m, other, 1);
    for (i32 i = 0; i < each; ++i) {
      const i32 x = (6 + i / 125 * 4 + m * 8) * plot, z = (i % 125 * 4 + 6) * plot;
      const u16 unit = all->add(m, type, x, z);
      if (moving) (*all)[m].game->issue_patrol(unit, point_at(plots * plot - x, z), false);
    }
  }
  all->tick(300);
  return all;
}

// Of the records, before the packets compress them.
void bytes_to_each_peer(benchmark::State& state, u16 type, bool moving) {
  const auto all = armies(2, 250, type, moving);
  (*all)[0].bytes_sent = 0;
  for (auto _ : state) all->tick(30);
  state.counters["KB/s"] = static_cast<double>((*all)[0].bytes_sent) / 1000 / static_cast<double>(state.iterations());
}
BENCHMARK_CAPTURE(bytes_to_each_peer, standing, type_tank, false)->Iterations(20);
BENCHMARK_CAPTURE(bytes_to_each_peer, driving, type_tank, true)->Iterations(20);
BENCHMARK_CAPTURE(bytes_to_each_peer, flying, type_aircraft, true)->Iterations(20);

// Four machines with 250 moving units each; what one of them spends beside its own tick.
void sending_and_applying(benchmark::State& state) {
  constexpr u8 machines = 4;
  const auto all = armies(machines, 250, type_tank, true);
  double spent = 0;
  for (auto _ : state) {
    for (auto& machine : all->machines) machine->game.tick();
    const double began = processor_milliseconds();
    for (auto& machine : all->machines) net_match_after_tick(machine->net);
    all->deliver();
    spent += processor_milliseconds() - began;
  }
  state.counters["ms a tick"] = spent / machines / static_cast<double>(state.iterations());
}
BENCHMARK(sending_and_applying)->Iterations(600);

// From an order to the first step of its mirror, on a wire without delay.
void move_shows(benchmark::State& state) {
  LinkedMatches all{2};
  u32 longest = 0;
  i32 row = 0;
  for (auto _ : state) {
    const u16 tank = all.add(0, type_tank, 100, 60 * ++row);
    all.tick(30 + row % 6);
    const u32 began = all.now_ms;
    const Unit before = all[1].game.unit(tank), &mirror = all[1].game.unit(tank);
    all[0].game->issue_ground_move(tank, point_at(900, 60 * row), false);
    all.run_until([&] { return mirror.x != before.x || mirror.z != before.z; }, 300);
    longest = std::max(longest, all.now_ms - began);
  }
  state.counters["longest ms"] = longest;
}
BENCHMARK(move_shows)->Iterations(12);

}  // namespace
}  // namespace zq

BENCHMARK_MAIN();
