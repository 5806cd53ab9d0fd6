// Planning the film of an hour's match between four players, with some 400 and some 1,600 units alive.
#include <benchmark/benchmark.h>

#include "director/planning/schedule.h"
#include "director/staged-match.h"

namespace {

using namespace zq::media::director;

void plan_an_hour(benchmark::State& state) {
  const Timeline timeline = planning::long_war(108'000, static_cast<zq::u32>(state.range(0)), 1);
  for (auto _ : state) state.counters["shots"] = static_cast<double>(plan_script(timeline, {}).script.shots.size());
  state.counters["events"] = static_cast<double>(timeline.events.size());
  state.counters["samples"] = static_cast<double>(timeline.samples.size());
}
BENCHMARK(plan_an_hour)->Arg(40)->Arg(130)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
