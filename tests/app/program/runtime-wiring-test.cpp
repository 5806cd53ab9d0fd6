// What the running program owes to those around it: extensions, the application menu, the profile and the pointer.
#include <gmock/gmock.h>

#include "../checked-program.h"
#include "app/core/options/options.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/match/hud/match-messages.h"
#include "app/match/match-clock.h"
#include "app/match/menus/pause-menu.h"
#include "app/program/frame.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/menu-item.h"
#include "app/screens/settings/next-game.h"
#include "checks/headless/headless-match.h"
#include "sim/match-runtime/match.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using testing::ElementsAre;

struct RuntimeWiring : CheckedProgram {
  ~RuntimeWiring() override { install_engine_settings_menu_item(); }
};

}  // namespace

TEST_F(RuntimeWiring, AnExtensionsRecordHoldsTheNextGamesUnitLimit) {
  // The hook can't capture, so the record it hands out must be static.
  static World record;
  Extension extension;
  extension.frontend_game = [](void*) { return &record; };
  // The options live in the runtime, so they are copied before it goes. The old runtime is then
  // destroyed before the new one is built on the same assets.
  Options options = runtime->options;
  runtime.reset();
  runtime = std::make_unique<Runtime>(options, assets, extension, nullptr, nullptr, nullptr);
  EXPECT_EQ(record.units_per_player, 250) << "the setting, from the start";

  record.units_per_player = 120;
  start_benchmark_skirmish(*runtime);
  // The limit is read from the record again when the match starts; a value kept from the runtime's
  // start would give 250.
  EXPECT_EQ(runtime->match->world.units_per_player, 120);

  // With no record on offer the setting counts again, but a hook that throws isn't treated as
  // having none: its error reaches the caller.
  runtime->extension.frontend_game = [](void*) -> World* { return nullptr; };
  EXPECT_EQ(run_unit_limit(*runtime), 250) << "none on offer";
  runtime->extension.frontend_game = [](void*) -> World* { throw std::runtime_error("no lobby"); };
  EXPECT_THROW(run_unit_limit(*runtime), std::runtime_error);
}

TEST_F(RuntimeWiring, ExtensionsThatFailLeaveTheMessagesAsTheyWere) {
  const auto usual = message_hooks(*runtime).play_sound;
  runtime->extension.message_hooks = [](void*, Runtime&, sim::messages::Hooks& hooks) {
    // The hook spoils an entry before it throws, so the test fails if the half-changed table is
    // kept instead of the usual one.
    hooks.play_sound = nullptr;
    throw std::runtime_error("both set an entry");
  };
  EXPECT_EQ(message_hooks(*runtime).play_sound, usual);
}

TEST_F(RuntimeWiring, TheApplicationMenuOpensTheSettingsAndFollowsTheScreen) {
  // Both are static because the functions given to the menu are captureless. For the same reason
  // the list is cleared first, as it would survive a repeated run of the test.
  static platform::app_menu::Chosen choose;
  static std::vector<bool> told;
  told.clear();
  install_engine_settings_menu_item({.supported = [] { return true; },
                                     .install = [](platform::app_menu::Chosen chosen) { choose = chosen; },
                                     .enable = [](bool enabled) { told.push_back(enabled); }});
  idle_tick(*runtime);
  EXPECT_THAT(told, ElementsAre(true));
  // Five screens follow, but the menu hears of one change to disabled and one back. Calling the
  // sync on a screen with the same answer must be silent.
  for (Screen screen : {Screen::skirmish, Screen::briefing, Screen::loading, Screen::match, Screen::main_menu}) {
    runtime->state.screen = screen;
    sync_engine_settings_menu_item(*runtime);
  }
  EXPECT_THAT(told, ElementsAre(true, false, true)) << "only changes are told";

  ASSERT_TRUE(choose);
  ASSERT_FALSE(engine_settings_dialog(*runtime));
  choose();
  bool running = true;
  // The dialog is looked for only after a frame has run, so choosing the menu item need not open
  // it at once.
  run_frame(*runtime, running);
  EXPECT_TRUE(engine_settings_dialog(*runtime));
}

TEST_F(RuntimeWiring, TicksOfTheClockCountAsSimulationTimeUnlessAnExtensionStepsThem) {
  start_benchmark_skirmish(*runtime);
  u64& total = frame_clock(*runtime).profile.simulation;
  // The reference leads into the live profile, so zeroing it drops the time that starting the
  // match may have added.
  total = 0;
  advance_match_clock(*runtime, 100);
  const u64 own = total;
  EXPECT_GT(own, 0u);
  // By returning true the extension claims the step. The total must then stand still although the
  // clock is moved on to 200.
  runtime->extension.simulation_step = [](void*, Runtime&) { return true; };
  advance_match_clock(*runtime, 200);
  EXPECT_EQ(total, own);
}

TEST_F(RuntimeWiring, AMatchGoesOnTickByTickWhenTheClockIsBehind) {
  start_benchmark_skirmish(*runtime);
  runtime->options.fixed_clock = false;
  base::game_loop::Timing& timing = match_clock(*runtime).timing;
  const struct {
    const char* after;
    u32 last_clock;
    // At 30 ticks a second, 100,000 ms read as 3000 and 34 ms more as 3001. With the last clock
    // far ahead at 2,000,000, counting must start afresh from 3000 and gain one tick. With 3090,
    // which is 90 ticks or 3 s ahead, the clock waits until 103,034 ms read as 3091, again one
    // tick on.
    u64 next_frame_ms;
  } cases[] = {{"a day, as the clock has started over", 2'000'000, 100'034}, {"3 s of loading", 3090, 103'034}};
  for (const auto& c : cases) {
    timing.last_clock = c.last_clock;
    const u32 before = timing.tick;
    // The first frame falls behind last_clock and the second shows how the match recovers; only
    // their sum is checked.
    for (const u64 milliseconds : {u64{100'000}, c.next_frame_ms}) {
      frame_clock(*runtime).fixed_time = milliseconds * 1'000'000;
      take_frame_time(*runtime);
      step_match_frame(*runtime);
    }
    EXPECT_EQ(timing.tick, before + 1) << c.after;
  }
}

TEST_F(RuntimeWiring, NoUnitIsPickedBehindTheMatchMenu) {
  start_benchmark_skirmish(*runtime);
  constexpr u16 picked_before = 7;  // no unit has this number yet
  // A number that can't come from picking serves as a mark: if it is gone, the tick picked anew,
  // and if it stays, picking was left out.
  runtime->view->hover_unit = picked_before;
  idle_tick(*runtime);
  EXPECT_NE(runtime->view->hover_unit, picked_before);
  show_match_pause_menu(*runtime);
  runtime->view->hover_unit = picked_before;
  idle_tick(*runtime);
  EXPECT_EQ(runtime->view->hover_unit, picked_before);
}

}  // namespace zq::app
