// The console's checks of itself, and the walks through the menus that lead to them.
#include "checks/console/console-checks.h"

#include <cstdlib>

#include "app/core/options/options.h"
#include "app/match-mouse.h"
#include "app/match/console/match-console.h"
#include "app/screens/campaign/mission-start.h"
#include "checks/navigation/navigation-check.h"
#include "checks/synthetic-clicks.h"
#include "sim/match-runtime/land/sight.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;

namespace {

// Starts a real game in a temporary folder and runs the console's checks on the match that the
// menus or a benchmark start. The constructor makes that folder the current one, so relative
// report paths end up in it, and the destructor goes back before the folder member is destroyed. A
// test calls start() first, which fills assets and then runtime; the runtime is given a reference
// to the assets and is declared after them, so it is destroyed first.
struct ConsoleChecks : testing::Test {
  test::TemporaryFolder folder;
  const std::filesystem::path before = std::filesystem::current_path();
  std::optional<AssetStore> assets;
  std::unique_ptr<Runtime> runtime;

  ConsoleChecks() { std::filesystem::current_path(folder.path()); }  // where reports go
  ~ConsoleChecks() override { std::filesystem::current_path(before); }

  // Call it once in a test, because emplace() replaces the asset store that an earlier runtime was
  // given.
  Runtime& start(const std::filesystem::path& game = test::program_folder() / "Content") {
    assets.emplace(game, 10'000).discover("", {});
    Options options;
    options.game_dir = game;
    options.preferences_file = folder / "preferences.conf";
    options.mute = options.unattended = options.fixed_clock = options.skip_intro = true;
    options.seed = 1;
    runtime = std::make_unique<Runtime>(std::move(options), *assets, Extension{}, nullptr, nullptr, nullptr);
    return *runtime;
  }
};

}  // namespace

TEST_F(ConsoleChecks, PassInASkirmish) {
  start_benchmark_skirmish(start());
  check_console_commands(*runtime);
}

TEST_F(ConsoleChecks, PassInAMission) {
  // The first click finds no runtime and starts one; the later clicks go on in the same menus.
  for (const char* button : {"SINGLE", "NewCamp", "Start"}) exercise_click(runtime ? *runtime : start(), button);
  start_campaign_mission(*runtime);
  // The first mission hides nothing from either side.
  World& world = runtime->match->world;
  // Sets the two lowest bits and keeps the others.
  world.sight_rules |= 3;
  for (const i32 x : {64, world.scroll_width - 64}) {
    for (const i32 z : {64, world.scroll_height - 64}) {
      // The four corners, 64 inside the edges. Positions are 16.16 fixed point, so 64 becomes 64
      // << 16 = 4194304.
      runtime->view->pointer_position = {x << 16, 0, z << 16};
      console_execute(*match_console(*runtime), "armpw 0", ui::console::developer_group);
    }
  }
  reset_sight_buffers(*runtime->match, true);
  check_console_campaign_cheats(*runtime);
}

TEST_F(ConsoleChecks, NoticeACommandThatDoesNothing) {
  start_benchmark_skirmish(start());
  // Without this callback the command can change no meteors, and the check has to throw instead of
  // passing.
  match_console(*runtime)->host.set_meteors = nullptr;
  EXPECT_THROW(check_console_skirmish_cheats(*runtime), std::runtime_error);
}

TEST_F(ConsoleChecks, AGameWithoutMapsSaysWhatItLacks) {
  // The shell command runs in the temporary folder, so "bare" is made there, where start() then
  // looks for it.
  const std::string make = (test::program_folder() / "fixture-game").string() + " " +
                           (test::source_folder() / "tools/fixture-game/content").string() + " bare --variant bare";
  ASSERT_EQ(std::system(make.c_str()), 0);
  check_navigation(start(folder / "bare"));
  EXPECT_TRUE(std::filesystem::exists("local/reports/native-skirmish-notice.ppm"));
}
