// What a match between machines costs: bytes on the wire, and time for telling and mirroring.
#include <benchmark/benchmark.h>

#include <ctime>

#include "base/measures.h"
#include "netgame/linked-matches.h"
#include "netgame/session/packet-frames.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq {
namespace {

using namespace test;

constexpr i32 plots = 512;

// Counts only the CPU time of the calling thread, so waiting and the work of other threads stay
// out of it. Seconds and nanoseconds both become milliseconds: 2 s and 500'000'000 ns give 2500.
double processor_milliseconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) * 1e-6;
}

// Allies, so that nobody shoots. Walls with gaps make routes of many legs.
std::unique_ptr<LinkedMatches> armies(u8 machines, i32 each, u16 type, bool moving, i32 more = 0) {
  MatchSetup setup = flat_setup(plots);
  for (i32 column = 40; column < plots; column += 40) {
    for (i32 row = 0; row < plots; ++row) {
      // Every 32 rows of a wall hold 20 high plots and a gap of 12. The gap moves by 8 rows from
      // wall to wall, at rows 24 to 35 in column 40 and 16 to 27 in column 80, so no straight row
      // passes them all.
      if ((row + column) % 32 >= 12) setup.map.attributes[static_cast<u32>(row * plots + column)].height = 200;
    }
  }
  setup.kinds[type_factory].definition.build_time = 30'000;  // a hundred seconds
  setup.units_per_player = static_cast<u16>(each + more);
  auto all = std::make_unique<LinkedMatches>(machines, setup);
  for (u8 m = 0; m < machines; ++m) {
    // Each machine tells only its own side of an alliance, so the outer loop has to reach all of
    // them before the armies are allied both ways.
    for (u8 other = 0; other < machines; ++other) net_match_send_alliance((*all)[m].net, m, other, 1);
    for (i32 i = 0; i < each; ++i) {
      // Files of 125 units, 4 plots apart, with each machine's army 8 plots beside the last. Unit
      // 130 of machine 1 stands at plot 6 + 4 + 8 = 18 across and 5 * 4 + 6 = 26 down.
      const i32 x = (6 + i / 125 * 4 + m * 8) * plot_size, z = (i % 125 * 4 + 6) * plot_size;
      const u16 unit = all->add(m, type, x, z);
      // 41 and 125 share no factor, so the aircraft of a file get 125 different goal rows and
      // their paths cross. Aircraft 1 goes from row 10 to row 41 * 4 + 6 = 170, while other units
      // keep their row.
      const i32 goal_z = type == type_aircraft ? (i * 41 % 125 * 4 + 6) * plot_size : z;
      if (moving) issue_patrol(*(*all)[m].game, unit, point_at(plots * plot_size - x, goal_z), false);
    }
  }
  all->tick(300);
  return all;
}

// What goes to one peer within a packet interval, as records and as the frames that carry them.
struct Line {
  std::vector<u8> stream, datagrams;
  u64 record_bytes = 0, wire_bytes = 0;
  u32 sprays = 0;  // told last

  void add(net::Bytes record, bool reliable) {
    auto& plain = reliable ? stream : datagrams;
    const std::size_t room = reliable ? net::max_stream_frame_bytes : net::max_datagram_frame_bytes;
    // The length field counts towards the room too. A record that no longer fits closes the frame
    // before it and opens the next one, so records are not split.
    if (plain.size() + net::record_length_bytes + record.size() > room) leave(plain);
    net::append_frame_record(plain, record);
    record_bytes += record.size();
    if (net::Kind{record[0]} == net::Kind::sprays) sprays = std::max<u32>(sprays, record[1]);
  }
  // Ends a packet interval: frames that are only partly full are counted now, each with headers of
  // its own.
  void flush() {
    leave(stream);
    leave(datagrams);
  }

 private:
  void leave(std::vector<u8>& plain) {
    constexpr std::size_t headers = 28 + 12;  // IP and UDP; ids and number
    if (!plain.empty()) wire_bytes += headers + net::encode_frame(plain, true).size();
    plain.clear();
  }
};

// Each raises a building of its own.
void set_to_work(LinkedMatches& all, i32 builders) {
  // A builder and its frame are two units, which is why the caller reserves twice the number of
  // builders in the unit limit.
  for (i32 i = 0; i < builders; ++i) {
    const i32 x = 20 * plot_size, z = (i * 7 + 6) * plot_size;
    const u16 frame = all.add(0, type_factory, x + 6 * plot_size, z, false);
    issue_help_build(*all[0].game, all.add(0, type_builder, x, z), frame, false);
  }
}

void bytes_to_each_peer(benchmark::State& state, u16 type, bool moving, i32 builders) {
  const auto all = armies(2, 250, type, moving, 2 * builders);
  LinkedMatches::Machine& machine = (*all)[0];
  set_to_work(*all, builders);
  Line line;
  const auto send = machine.net.host.send;
  // The hook counts a record and then passes it on to the saved sender, so the other machine still
  // receives it. With two machines, all that machine 0 sends goes to one peer.
  machine.net.host.send = [&](u32 from, u32 to, net::Bytes record, bool reliable) {
    line.add(record, reliable);
    send(from, to, record, reliable);
  };
  const auto work_for_a_second = [&] {
    Player& player = machine.game->world.players[0];
    player.metal = player.energy = 30'000;
    // Five intervals of 6 ticks are the 30 ticks of one game second.
    for (int interval = 0; interval < 5; ++interval) {
      all->tick(6);
      line.flush();
    }
  };
  for (int second = 0; second < 15; ++second) work_for_a_second();
  // The first 15 seconds still ran through the hook, so their counts are dropped here before
  // measuring begins.
  line = {};
  for (auto _ : state) work_for_a_second();
  const auto kilobytes = [&](u64 bytes) {
    // An iteration is one game second, so 200'000 bytes over 20 iterations read as 10 KB/s.
    return static_cast<double>(bytes) / 1000 / static_cast<double>(state.iterations());
  };
  state.counters["KB/s"] = kilobytes(line.wire_bytes);
  state.counters["unpacked"] = kilobytes(line.record_bytes);
  state.counters["sprays"] = line.sprays;
}
BENCHMARK_CAPTURE(bytes_to_each_peer, standing, type_tank, false, 0)->Iterations(20);
BENCHMARK_CAPTURE(bytes_to_each_peer, driving, type_tank, true, 0)->Iterations(20);
BENCHMARK_CAPTURE(bytes_to_each_peer, flying, type_aircraft, true, 0)->Iterations(20);
BENCHMARK_CAPTURE(bytes_to_each_peer, flying_and_building, type_aircraft, true, 60)->Iterations(20);

// Four machines with 250 moving units each; what one of them spends beside its own tick.
void sending_and_applying(benchmark::State& state) {
  constexpr u8 machines = 4;
  const auto all = armies(machines, 250, type_tank, true);
  double spent = 0;
  for (auto _ : state) {
    // The simulation's own tick runs before the clock is read and stays out of the result.
    for (auto& machine : all->machines) machine->game.tick();
    const double began = processor_milliseconds();
    for (auto& machine : all->machines) net_match_after_tick(machine->net);
    all->deliver();
    spent += processor_milliseconds() - began;
  }
  // One thread did the work of all four machines, hence the division: 1200 ms over 600 iterations
  // is 0.5 ms a tick for each.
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
    // The changing remainder gives the order at each of the 6 ticks of a packet interval, twice
    // over in 12 iterations.
    all.tick(30 + row % 6);
    const u32 began = all.now_ms;
    // The first is a copy and the second a reference to the live unit, so the two differ as soon
    // as the mirror moves.
    const Unit before = all[1].game.unit(tank), &mirror = all[1].game.unit(tank);
    issue_ground_move(*all[0].game, tank, point_at(900, 60 * row), false);
    all.run_until([&] { return mirror.x != before.x || mirror.z != before.z; }, 300);
    longest = std::max(longest, all.now_ms - began);
  }
  state.counters["longest ms"] = longest;
}
BENCHMARK(move_shows)->Iterations(12);

}  // namespace
}  // namespace zq

BENCHMARK_MAIN();
