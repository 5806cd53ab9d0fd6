// What the control channel costs the game's main loop. A pass of that loop polls once; only the polls are timed.
#include <benchmark/benchmark.h>

#include <ctime>

#include "control/steered-program.h"

namespace zq::test {
namespace {

// Of this thread, so that other programs on the machine don't count.
double processor_seconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// 256 units that see all of the square of 64 cells at 40, 40.
SteeredProgram& game() {
  static SteeredProgram program;
  if (!program.runtime->match) {
    program.start();
    for (i32 i = 1; i < 256; ++i) program.add(0, "ARMPW", 664 + i % 16 * 64, 664 + i / 16 * 64);
    program.tick(5);
  }
  return program;
}

void idle_poll(benchmark::State& state) {
  SteeredProgram& program = game();  // with one client that says nothing
  for (auto _ : state) poll_local_control(*program.runtime);
}
BENCHMARK(idle_poll)->Unit(benchmark::kMicrosecond);

void answer(benchmark::State& state, const char* method, const std::string& params) {
  SteeredProgram& program = game();
  ControlClient& client = *program.client;
  double spent = 0, polls = 0;
  const auto usual = std::exchange(client.while_waiting, [&] {
    const double began = processor_seconds();
    poll_local_control(*program.runtime);
    spent += processor_seconds() - began;
    ++polls;
  });
  for (auto _ : state) {
    spent = 0;
    client.send(client.request_line(method, filled(params, program.type("ARMPW"))));
    const std::string line = client.line().value();
    if (line.find(R"("result")") == line.npos) state.SkipWithError(line.c_str());
    state.counters["bytes"] = static_cast<double>(line.size());
    state.SetIterationTime(spent);
  }
  state.counters["frames"] = benchmark::Counter(polls, benchmark::Counter::kAvgIterations);
  client.while_waiting = usual;
}

const char* const nothing = R"({"type_id":%})";
const char* const square = R"({"x":40,"z":40,"width":64,"height":64,"type_id":%})";
BENCHMARK_CAPTURE(answer, state, "session.state", nothing)->UseManualTime()->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(answer, 256_units, "units.list", nothing)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answer, region, "world.region", square)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answer, movement, "world.movement", square)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answer, features, "world.features", square)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zq::test

BENCHMARK_MAIN();
