// What it costs to bring finished pictures to the window, at 1920 x 1080 and with SDL's software renderer.
#include <benchmark/benchmark.h>

#include "app/drawing/output/frontend-frame.h"
#include "app/drawing/output/match-layers.h"
#include "app/drawing/output/pixels/pixel-conversions.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/match-scene.h"
#include "checks/headless/headless-match.h"
#include "platform/processes/job-pool.h"
#include "windowed-program.h"

using namespace zq;

namespace {

using Program = bench::WindowedProgram;
// Times the steps between a picture and the window: presenting the front end, rendering the match
// surface, presenting the match layers and converting RGB bytes to 32-bit words. The first three
// build a windowed program, bring it to the wanted state and then repeat a single call of the app.
// The conversion needs no program, just two buffers and a thread pool.
constexpr int width = Program::width, height = Program::height;

void menu(benchmark::State& state) {
  Program program;
  // A full render goes first, outside the timing.
  app::render(*program.runtime);
  for (auto _ : state) app::present_front_end(*program.runtime);
}
BENCHMARK(menu)->Unit(benchmark::kMillisecond);

void match_scene(benchmark::State& state) {
  Program program;
  app::start_benchmark_skirmish(*program.runtime);
  for (auto _ : state) app::render_match_surface(*program.runtime);
}
BENCHMARK(match_scene)->Unit(benchmark::kMillisecond);

void match_layers(benchmark::State& state) {
  Program program;
  app::start_benchmark_skirmish(*program.runtime);
  for (auto _ : state) app::present_match_layers(*program.runtime);
}
BENCHMARK(match_layers)->Unit(benchmark::kMillisecond);

// 0 threads: the main one alone.
void conversion(benchmark::State& state) {
  const std::vector<u8> picture(width * height * 3, 77);
  std::vector<u32> words(width * height);
  platform::job_pool::Pool pool{static_cast<u32>(state.range(0))};
  for (auto _ : state) {
    // Row lengths are in bytes: 1,920 pixels take 5,760 going in and 7,680 coming out.
    app::convert_rgb24_xrgb({picture.data(), width * 3, width, height},
                            {reinterpret_cast<u8*>(words.data()), width * 4}, nullptr, &pool);
    // Marks the words as used, so that the compiler has to keep them.
    benchmark::DoNotOptimize(words.data());
  }
}
BENCHMARK(conversion)->Arg(1)->Arg(4)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
