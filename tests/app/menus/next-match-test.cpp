// What one match hands on to the next, and what it doesn't.
#include "app/match/view/game-speed.h"
#include "app/match/view/match-entry.h"
#include "app/outside/stage/stage-input.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/saves/load-match.h"
#include "app/screens/saves/save-match.h"
#include "app/screens/settings/apply-settings.h"
#include "checks/synthetic-clicks.h"
#include "menu-match.h"
#include "ui/engine-settings/settings.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;

namespace {

// Each test changes something in a running match, goes on to another by the skirmish menu, by a
// saved game or from the main menu, and compares what the new world holds. The settings are
// written through the engine settings, from which a new skirmish takes its unit limit, while a
// loaded game brings the limit it was saved with.
struct NextMatch : MenuMatch {
  void play_again() {
    return_to_skirmish_menu(*runtime);
    ASSERT_EQ(runtime->state.screen, Screen::skirmish);
    exercise_click(*runtime, "Start");
    ASSERT_TRUE(runtime->match);
  }
  void choose_unit_limit(u16 limit) {
    auto settings = engine_settings(*runtime);
    settings.unit_limit = limit;
    apply_engine_settings(*runtime, settings);
  }
};

}  // namespace

TEST_F(NextMatch, KeepsThePlayersOptionsButNoCheats) {
  using namespace game_option;
  EXPECT_EQ(world().game_options, selection_boxes | features_take_damage);
  // These bits go straight into the world and must be gone in the next match, while the three
  // typed below must come through.
  world().game_options |= double_shot | half_shot | full_radar;
  for (const char* line : {"+shootall", "+noshake", "+clock"}) enter_console_text(*runtime, line);
  play_again();
  EXPECT_EQ(world().game_options, selection_boxes | features_take_damage | clock_shown | shoot_all | no_shake);
}

TEST_F(NextMatch, ShowsTheKillBoardAsBeforeAfterASavedGame) {
  ASSERT_TRUE(save_match_game(*runtime, folder / "a.sav", "a", 1));
  // Two rounds compare the flags after one press of F4 and after two, though the save was made
  // before either.
  for (int i = 0; i < 2; ++i) {
    key(SDLK_F4, SDL_SCANCODE_F4);
    const auto shown = view().display_flags;
    ASSERT_TRUE(load_saved_game(*runtime, folder / "a.sav")) << status();
    EXPECT_EQ(view().display_flags, shown);
  }
}

TEST_F(NextMatch, RunsAtTheSpeedThatPlusAndMinusHaveSet) {
  adjust_game_speed(*runtime, 3);
  const auto speed = world().speed_setting;
  session = replaying;  // whose speed is its own
  adjust_game_speed(*runtime, -5);
  // Without this the last check would prove nothing, as the speed might not have moved during the
  // replay.
  ASSERT_NE(world().speed_setting, speed);
  session = 0;
  leave_match(*runtime);
  load(*runtime, Screen::main_menu);
  for (const char* button : {"SINGLE", "Skirmish", "Start"}) exercise_click(*runtime, button);
  ASSERT_TRUE(runtime->match);
  EXPECT_EQ(world().speed_setting, speed);
}

TEST_F(NextMatch, HasThePlayersOwnUnitLimitAfterASavedGame) {
  choose_unit_limit(100);
  play_again();
  ASSERT_TRUE(save_match_game(*runtime, folder / "small.sav", "small", 1));
  choose_unit_limit(300);
  ASSERT_TRUE(load_saved_game(*runtime, folder / "small.sav")) << status();
  leave_match(*runtime);
  load(*runtime, Screen::main_menu);
  // The limit is 300 in the settings but 100 in the match just left, and the new skirmish must
  // take the former.
  start_benchmark_skirmish(*runtime);
  EXPECT_EQ(world().units_per_player, 300);
  ASSERT_TRUE(load_saved_game(*runtime, folder / "small.sav")) << status();
  EXPECT_EQ(world().units_per_player, 100);
  choose_unit_limit(200);
  play_again();
  EXPECT_EQ(world().units_per_player, 200);
}
