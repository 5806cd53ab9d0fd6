// What the metal view costs the main thread at 1920 x 1080: listing, preparing and capturing a scene, without the
// device. The argument is the number of units, all of which show.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/state.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/setup/match-content.h"
#include "app/screens/settings/next-game.h"
#include "checks/headless/headless-match.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "windowed-program.h"

using namespace zq;

namespace {

// Fills a started match with rows of units and times the main thread's work on it: preparing and
// capturing the metal scene, the whole drawing, and finding the unit under a point. The
// constructor does the set-up in order: renderer choice and unit limit before the match starts,
// then camera and sight, then the units, and last a first render that stays outside the timing. A
// new battlefield is built for each run, and the sizes of the lists it ends with are reported as
// counters.
struct Battlefield : bench::WindowedProgram {
  explicit Battlefield(i32 units) : WindowedProgram{"fixture-visuals"} {
    setenv("KRY_RENDERER", "native", 1);
    app::next_game_unit_limit(*runtime) = 1500;
    app::start_benchmark_skirmish(*runtime);
    app::match_camera(*runtime).zoom = 0.5f;
    app::set_camera(*runtime, {});
    runtime->match->world.sight_rules = 0;
    reset_sight_buffers(*runtime->match, true);
    for (i32 k = 0; k < units; ++k) place(k);
    app::render_match_surface(*runtime);
  }
  // Walkers and tanks of both sides, in rows.
  void place(i32 k) {
    constexpr const char* kinds[] = {"ARMPW", "CORAK", "ARMFLASH", "CORMIST"};
    const u16 type = sim::unit_spawn::find_type_index(app::match_content(*runtime).type_names, kinds[k % 4]);
    // Rows of 50, 34 apart, in 16.16 fixed point. Unit 120 stands in column 20 of row 2, at x =
    // 780 and z = 168. The last of 2,000 reaches z = 1,426, more than the window's 1,080 rows,
    // which is why the camera is zoomed out.
    const i32 x = (100 + k % 50 * 34) << 16, z = (100 + k / 50 * 34) << 16;
    // The kinds alternate between ARM and COR names, so k % 2 gives all units of one prefix to the
    // same player.
    runtime->match->create(
        {static_cast<u8>(k % 2), type, {x, runtime->match->sample_terrain_height(x, z) << 16, z}, 1});
  }
};

template <class Step>
void measure(benchmark::State& state, Step step) {
  Battlefield field{static_cast<i32>(state.range(0))};
  for (auto _ : state) step(*field.runtime);
  // Read after the loop, so both counters describe what the last iteration left.
  state.counters["models"] = static_cast<f64>(app::match_models(*field.runtime).draws.models.size());
  state.counters["instances"] = static_cast<f64>(app::metal_state(*field.runtime)->scene.instances.size());
}

void prepare_and_capture(benchmark::State& state) {
  measure(state, [](app::Runtime& runtime) {
    app::prepare_metal_frame(runtime);
    app::capture_metal_scene(runtime);
  });
}
BENCHMARK(prepare_and_capture)->Arg(500)->Arg(2000)->Unit(benchmark::kMillisecond);

// With the draw list, the health bars and the side column.
void whole_drawing(benchmark::State& state) { measure(state, app::render_match_surface); }
BENCHMARK(whole_drawing)->Arg(500)->Arg(2000)->Unit(benchmark::kMillisecond);

void pick_unit(benchmark::State& state) {
  // Asks for the same point each time; the result is marked as used so that it is not optimised
  // away.
  measure(state, [](app::Runtime& runtime) { benchmark::DoNotOptimize(app::metal_pick_unit(runtime, 700, 250)); });
}
BENCHMARK(pick_unit)->Arg(500)->Arg(2000)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
