// The menu of a match and the panels that it leads to.
#include <fstream>

#include "app/controls/pad/pad-state.h"
#include "app/drawing/output/render.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/hud/match-messages.h"
#include "app/match/match-clock.h"
#include "app/match/menus/match-menus.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/outside/network/network-play.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/saves/save-match.h"
#include "checks/synthetic-clicks.h"
#include "menu-match.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;

namespace {

// These tests open the menu of a match with keys and gadgets and read back the names of the open
// dialogs, the status line and the match clock. In a match without a session the open menu halts
// the clock; in a network match the clock runs on beneath it. The helper swaps the skirmish of the
// fixture for a campaign mission through the same menus that a player uses. Since F2 both opens
// and closes the menu, each step depends on what the one before has left open.
struct PauseMenu : MenuMatch {
  void start_mission() {
    leave_match(*runtime);
    load(*runtime, Screen::main_menu);
    for (const char* button : {"SINGLE", "AnyMsn", "Start", "Start"}) exercise_click(*runtime, button);
    ASSERT_TRUE(runtime->match);
  }
};

}  // namespace

TEST_F(PauseMenu, KeysLeadBackFromEveryPanel) {
  // After F2 has opened the menu, `way` is pressed in order, then `key`; `left` names the dialogs
  // that must remain, the lowest first, and is empty when the match goes on.
  const struct {
    std::initializer_list<const char*> way;
    SDL_Keycode key;
    const char* left;
  } cases[] = {
      {{}, SDLK_ESCAPE, ""},
      {{"EXIT"}, SDLK_ESCAPE, "ARMOPT"},
      {{"EXIT"}, SDLK_F2, ""},
      {{"EXIT"}, SDLK_RETURN, "ARMOPT"},  // the game's file names the way back, though the ring is elsewhere
      {{"EXIT", "MAINMENU"}, SDLK_RETURN, "ARMOPT"},  // although the game's file makes Yes the usual answer
      {{"EXIT", "EXITGAME"}, SDLK_KP_ENTER, "ARMOPT"},
      {{"EXIT", "EXITGAME"}, SDLK_SPACE, "ARMOPT"},
      {{"EXIT", "MAINMENU"}, SDLK_ESCAPE, "ARMOPT"},
      {{"EXIT", "RESTART"}, SDLK_ESCAPE, "ARMOPT"},
      {{"MISSION"}, SDLK_RETURN, "ARMOPT"},
      {{"HELP"}, SDLK_ESCAPE, "ARMOPT"},
  };
  pad_state(*runtime).forced_used = true;
  for (const auto& c : cases) {
    // The distance from the first element is the case's number from 0, which a failure then
    // prints.
    SCOPED_TRACE(&c - cases);
    tap(SDLK_F2);
    press(c.way);
    const std::string before = panels();
    tap(c.key, true);
    EXPECT_EQ(panels(), before) << "a key that is held does nothing more";
    tap(c.key);
    ASSERT_TRUE(runtime->match);
    EXPECT_EQ(panels(), c.left);
    EXPECT_EQ(match_clock_steps(*runtime), panels().empty());
    // Closes the menu that a case may have left open, or the next F2 would close it instead of
    // opening it.
    resume_match_pause(*runtime);
  }
}

TEST_F(PauseMenu, AKeyThatIsHeldOnLoadGameLoadsNone) {
  // With no saved game in the list, the held keys below would load nothing in any event.
  ASSERT_TRUE(save_match_game(*runtime, save_roots(*runtime).saves / "one.SAV", "one", 1));
  tap(SDLK_F2);
  press({"LOADGAME"});
  const std::string before = panels();
  for (const SDL_Keycode key : {SDLK_SPACE, SDLK_O, SDLK_RETURN}) {
    tap(key, true);
    EXPECT_EQ(panels(), before) << SDL_GetKeyName(key);
  }
  // A fresh press of the same key does load, so it was the repeat that was refused above.
  tap(SDLK_SPACE);
  EXPECT_EQ(panels(), "");
}

TEST_F(PauseMenu, SomeKeysOfTheMatchStillWork) {
  // The callback is a plain function without captures, so the list it writes to is static; it is
  // emptied first since it outlives a run of the test.
  static std::vector<bool> told;
  told.clear();
  runtime->extension.pause_changed = [](void*, Runtime&, bool paused) { told.push_back(paused); };
  post_match_message(*runtime, "Old news", 2, 0, 10);
  tap(SDLK_TAB);
  ASSERT_EQ(panels(), "ARMOPT");
  tap(SDLK_F12);
  EXPECT_EQ(view().message_head, view().message_tail);
  tap(SDLK_PAUSE);
  tap(SDLK_ESCAPE);
  EXPECT_TRUE(match_clock(*runtime).paused);
  EXPECT_EQ(status(), "Game paused");
  tap(SDLK_PAUSE);
  EXPECT_EQ(told, (std::vector{true, false}));
  EXPECT_EQ(status(), "Resumed");
  // This extension turns each change round at once, so the pause doesn't hold and the status must
  // not say that the game is paused.
  runtime->extension.pause_changed = [](void*, Runtime& refusing, bool paused) {
    match_clock(refusing).paused = !paused;
  };
  tap(SDLK_PAUSE);
  EXPECT_EQ(status(), "Resumed");
}

TEST_F(PauseMenu, EndsWhatThePointerHadBegun) {
  const MapPoint ground = on_canvas(unit(), 80, 60);
  send(SDL_EVENT_MOUSE_BUTTON_DOWN, ground, SDL_BUTTON_LEFT, 1);
  ASSERT_TRUE(pointer_state(*runtime).left.active);
  tap(SDLK_F2);
  // The button is let go while the menu is open, so the match can't rely on seeing the release.
  send(SDL_EVENT_MOUSE_BUTTON_UP, ground, SDL_BUTTON_LEFT, 1);
  tap(SDLK_F2);
  EXPECT_FALSE(pointer_state(*runtime).left.active) << "a band would follow the pointer without a button";

  // SDL's button event carries no modifier keys, so Ctrl is set in SDL's own state for the press.
  SDL_SetModState(SDL_KMOD_LCTRL);
  send(SDL_EVENT_MOUSE_BUTTON_DOWN, ground, SDL_BUTTON_RIGHT, 1);
  SDL_SetModState(SDL_KMOD_NONE);
  ASSERT_TRUE(view().mouse_look.active);
  tap(SDLK_F2);
  send(SDL_EVENT_MOUSE_BUTTON_UP, ground, SDL_BUTTON_RIGHT, 1);
  tap(SDLK_F2);
  const MapPoint view = view_camera(*runtime);
  send(SDL_EVENT_MOUSE_MOTION, on_canvas(unit(), 20, 20), 0, 0);
  EXPECT_EQ(view_camera(*runtime), view) << "the view would fly on, and no click would count";
}

TEST_F(PauseMenu, StaysBelowTheRadarInALowWindow) {
  tap(SDLK_F2);
  runtime->layout.scale = runtime->layout.side_scale = 390 / 480.0;
  std::vector<u8> pixels;
  draw_match_dialogs(*runtime, 844, 390, pixels);
  EXPECT_EQ(ui::frontend_dialogs::dialog_top()->root().common.ypos, 128);
}

TEST_F(PauseMenu, LeavesTheWheelToTheBattlefield) {
  tap(SDLK_F2);
  press({"EXIT"});
  wheel(on_canvas(unit()), 1);
  EXPECT_GT(match_camera(*runtime).target_zoom, 1);
}

TEST_F(PauseMenu, ANetworkMatchGoesOnAndLeadsBackToItsRoom) {
  session = network_session | network_match;
  runtime->extension.return_label = [](void*) { return "Lobby"; };
  take_return_label(*runtime);
  tap(SDLK_F2);
  tap(SDLK_F2);
  EXPECT_EQ(status(), "") << "it was not halted";
  tap(SDLK_PAUSE);
  EXPECT_EQ(status(), "Game paused");
  program_net_host(*runtime).pause_changed(1, false);
  EXPECT_EQ(status(), "") << "another lets it go on";
  runtime->state.status_text = "Saved screenshot";
  // A pause and its end from elsewhere must leave a status that is not about the pause.
  for (const bool paused : {true, false}) program_net_host(*runtime).pause_changed(1, paused);
  EXPECT_EQ(status(), "Saved screenshot");
  tap(SDLK_F2);
  EXPECT_EQ(status(), "Options");
  EXPECT_TRUE(match_clock_steps(*runtime));
  EXPECT_TRUE(panel_gadget_greyed("SAVEGAME"));
  press({"EXIT"});
  EXPECT_FALSE(panel_gadget("RESTART"));
  EXPECT_FALSE(panel_gadget("EXITGAME"));
  EXPECT_EQ(panel_text("MAINMENU"), "Lobby");
  press({"MAINMENU"});
  EXPECT_EQ(panel_text("TITLE"), "Surrender this battle and return to Lobby?");
  tap(SDLK_Y);
  EXPECT_EQ(runtime->state.screen, Screen::main_menu);
  EXPECT_EQ(panels(), "");
}

TEST_F(PauseMenu, AMatchThatIsOnlyWatchedCannotBeSaved) {
  leave_match(*runtime);
  load(*runtime, Screen::main_menu);
  for (const char* button : {"SINGLE", "Skirmish", "Player0", "Player0", "Start"}) exercise_click(*runtime, button);
  ASSERT_TRUE(runtime->match);
  tap(SDLK_F2);
  EXPECT_TRUE(panel_gadget_greyed("SAVEGAME")) << "it could not be loaded again";
  EXPECT_FALSE(panel_gadget_greyed("LOADGAME"));
  // This goes round the greyed gadget: the save itself must refuse too, and leave no file behind.
  EXPECT_FALSE(save_match_game(*runtime, folder / "watched.sav", "by other ways", 1));
  EXPECT_EQ(status(), "A match that is only watched cannot be saved");
  EXPECT_FALSE(std::filesystem::exists(folder / "watched.sav"));
}

TEST_F(PauseMenu, ARestartBeginsAnewAtTheChosenDifficulty) {
  const i32 difficulty = world().ai_difficulty;
  lay_out_match(*runtime, 1280, 960);
  ticks(5);
  tap(SDLK_F2);
  press({"EXIT", "RESTART"});
  EXPECT_EQ(panel_text("MISSIONNAME"), selected_map(*runtime).name);
  press({"Difficulty", "RESTART"});
  ASSERT_TRUE(runtime->match);
  EXPECT_EQ(world().game_tick, 0);
  // One press moves the difficulty on by one and wraps after the third: 0 to 1, 1 to 2, 2 to 0.
  EXPECT_EQ(world().ai_difficulty, (difficulty + 1) % 3);
  EXPECT_TRUE(match_clock_steps(*runtime));
  const MapSize seen = visible_map_size(*runtime);
  const MapPoint corner = match_camera(*runtime).position;
  // Unit positions have 16 fractional bits and the camera's position is a corner of the view, so
  // half the visible size leads to the middle: with a width of 1280 and a unit at 2000, the corner
  // lies at 1360.
  EXPECT_EQ(corner.x + seen.width / 2, unit().x >> 16) << "the view begins at the commander";
  EXPECT_EQ(corner.y + seen.height / 2, unit().z >> 16);

  // A map that can't be found ends in the main menu with the reason, not in the old match.
  selected_map(*runtime).name = "gone";
  restart_match(*runtime);
  EXPECT_EQ(runtime->state.screen, Screen::main_menu);
  EXPECT_EQ(status(), "Restart failed: the skirmish map 'gone' is not available");
}

TEST_F(PauseMenu, AMissionIsRestarted) {
  start_mission();
  ticks(5);
  tap(SDLK_F2);
  press({"MISSION"});
  EXPECT_EQ(status(), "In-game briefing presentation unavailable");
  press({"OK"});
  EXPECT_EQ(panels(), "ARMOPT");
  press({"EXIT", "RESTART", "RESTART"});
  ASSERT_TRUE(runtime->match);
  EXPECT_TRUE(campaign_state(*runtime).session_active);
  EXPECT_EQ(world().game_tick, 0);
}

TEST_F(PauseMenu, APanelThatTheGameLacksChangesNothing) {
  tap(SDLK_F2);
  press({"EXIT"});
  EXPECT_FALSE(open_menu_level(*runtime, MatchMenuLevel::restart, "NOSUCH.GUI", false));
  EXPECT_EQ(panels(), "ARMOPT EXITMENU");
  // The exit menu still works after the refusal, and the question takes its place instead of lying
  // above it.
  press({"MAINMENU"});
  EXPECT_EQ(panels(), "ARMOPT YESORNO");
}
