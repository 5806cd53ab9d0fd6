// How long the pictures of the menus take: each is composed anew for every frame.
#include <benchmark/benchmark.h>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "assets/store/asset-store.h"
#include "support/places.h"

using namespace zq;

namespace {

// Times how long three menu screens take to compose, with a runtime that gets null pointers where
// the windowed benchmarks pass a window and a renderer. A screen is brought up once, and the timed
// loop then rebuilds its surface again and again. The runtime is declared last, so it is destroyed
// first, while the asset store and the temporary folder still exist.
struct Program {
  test::TemporaryFolder folder;
  AssetStore assets{test::program_folder() / "Content", 10'000};
  std::unique_ptr<app::Runtime> runtime;

  Program() {
    assets.discover("", {});
    app::Options options;
    options.game_dir = test::program_folder() / "Content";
    options.preferences_file = folder / "preferences.conf";
    options.mute = options.unattended = true;
    runtime = std::make_unique<app::Runtime>(std::move(options), assets, app::Extension{}, nullptr, nullptr, nullptr);
  }
};

void compose(benchmark::State& state, app::Screen screen) {
  Program program;
  // The map selection is opened through the front end's hosts, the other screens by a plain load.
  // Either way this happens before the timed loop.
  if (screen == app::Screen::map_selection) {
    app::frontend_hosts(*program.runtime).open_map_selection();
  } else {
    app::load(*program.runtime, screen);
  }
  for (auto _ : state) app::rebuild_surface(*program.runtime);
}

BENCHMARK_CAPTURE(compose, main_menu, app::Screen::main_menu)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(compose, single_player, app::Screen::single_player)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(compose, map_selection, app::Screen::map_selection)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
