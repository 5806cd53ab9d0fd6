// Questions that a match asks the player, answered with the mouse.
#include "../match-mouse.h"
#include "app/controls/input/dispatch.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/match-clock.h"
#include "app/match/menus/match-menus.h"
#include "app/match/menus/pause-menu.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/match-host.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match-listeners.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/engine-settings/dialog/pages.h"

using namespace zq;
using namespace zq::app;

namespace {

// The tests bring up the dialogs that a match shows and answer them with clicks at the places
// where the buttons lie. lose() raises the question for the defeated through the watcher hook,
// while other tests open the pause menu or the settings, or send SDL events. answer() works on the
// topmost dialog, so one must be up before it is called, and several answers in a row walk from
// sheet to sheet.
struct MatchQuestions : MatchMouse {
  // As the match does when its only player at this machine has lost.
  void lose() {
    const auto& hook = runtime->match->listeners->watcher_hook;
    hook.watches(hook.user, sim::match_runtime::WatchNotice::ask);
  }

  void answer(const char* button) {
    std::vector<u8> pixels;
    const auto& layout = runtime->layout;
    // A fatal assertion leaves only answer(), so the calling test would run on without the click.
    ASSERT_TRUE(draw_match_dialogs(*runtime, layout.canvas_width, layout.canvas_height, pixels));
    const auto& dialog = *ui::frontend_dialogs::dialog_top();
    const auto& panel = dialog.root().common;
    const auto& c = dialog.resources.layout[static_cast<std::size_t>(dialog_find(dialog, button))].common;
    const f64 scale = match_dialog_scale(*runtime);
    // Gadget positions count from the panel's corner in unscaled units, so both are added before
    // scaling. A panel at 100 with a button at 20 that is 60 wide has its middle at 150, which at
    // scale 2 is a click at 300.
    click({trunc_i32((panel.xpos + c.xpos + c.width / 2) * scale),
           trunc_i32((panel.ypos + c.ypos + c.height / 2) * scale)},
          SDL_BUTTON_LEFT);
  }
};

}  // namespace

TEST_F(MatchQuestions, TheDefeatedMayGoOnWatching) {
  lose();
  EXPECT_EQ(ui::frontend_dialogs::dialog_kind(), ui::frontend_dialogs::DialogKind::question);
  answer("CHOICE1");
  EXPECT_EQ(ui::frontend_dialogs::dialog_count(), 0u);
  EXPECT_EQ(runtime->match->contest->outcome, 0);
  lose();
  answer("CHOICE2");
  EXPECT_NE(runtime->match->contest->outcome, 0) << "declined, which ends the match";
}

TEST_F(MatchQuestions, TheDefeatedAreAskedWhenTheyHaveWrittenTheirLine) {
  open_chat_line(*runtime);
  lose();
  // While the chat line is open the keys belong to it, so N must not decline the question. Return
  // finishes the line.
  key(SDLK_N, SDL_SCANCODE_N);
  EXPECT_EQ(runtime->match->contest->outcome, 0) << "a letter, and no answer";
  key(SDLK_RETURN, SDL_SCANCODE_RETURN);
  EXPECT_EQ(ui::frontend_dialogs::dialog_kind(), ui::frontend_dialogs::DialogKind::question);
}

TEST_F(MatchQuestions, TheWindowIsNotClosedOnAMatchWithoutAsking) {
  bool running = true;
  const auto close = [&](u32 type) {
    SDL_Event event{};
    event.type = type;
    dispatch_event(*runtime, event, running);
  };
  close(SDL_EVENT_WINDOW_CLOSE_REQUESTED);
  EXPECT_TRUE(running);
  EXPECT_EQ(ui::frontend_dialogs::dialog_count(), 1u);
  EXPECT_FALSE(match_clock_steps(*runtime)) << "the match is held";
  close(SDL_EVENT_WINDOW_CLOSE_REQUESTED);
  EXPECT_EQ(ui::frontend_dialogs::dialog_count(), 1u) << "asked already";
  answer("CHOICE2");
  EXPECT_FALSE(match_menu_shown(*runtime));
  EXPECT_TRUE(match_clock_steps(*runtime));

  // The column must be hovered first, or the check under the menu would prove nothing. No further
  // motion is sent, so the hover has to end by the menu alone.
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  send(SDL_EVENT_MOUSE_MOTION, {60, 300}, 0, 0);
  EXPECT_TRUE(hud_page(*runtime).hovered);
  show_match_pause_menu(*runtime);
  render_match_surface(*runtime);
  EXPECT_FALSE(hud_page(*runtime).hovered) << "the menu lies over the column";
  close(SDL_EVENT_WINDOW_CLOSE_REQUESTED);
  answer("CHOICE2");
  EXPECT_TRUE(match_menu_shown(*runtime)) << "where the player was";
  close(SDL_EVENT_WINDOW_CLOSE_REQUESTED);
  answer("CHOICE1");
  EXPECT_TRUE(runtime->state.quit);

  close(SDL_EVENT_QUIT);
  EXPECT_FALSE(running) << "the system doesn't wait for an answer";
}

TEST_F(MatchQuestions, SettingsMakeRoomForTheQuestionOfTheWindow) {
  open_engine_settings_in_match(*runtime, ui::engine_settings::DialogKind::engine);
  ASSERT_TRUE(engine_settings_dialog(*runtime));
  SDL_Event event{};
  event.type = SDL_EVENT_WINDOW_CLOSE_REQUESTED;
  bool running = true;
  dispatch_event(*runtime, event, running);
  answer("CHOICE2");
  EXPECT_TRUE(match_menu_shown(*runtime)) << "where the player was";
  EXPECT_EQ(ui::frontend_dialogs::dialog_count(), 1u) << "the question is answered";
}

TEST_F(MatchQuestions, SheetsWithPicturesShowThem) {
  // The first entry makes the element type a vector of C strings, which the bare braces after it
  // then take. Each entry is a path of buttons from the pause menu.
  for (const auto& buttons : {std::vector{"MISSION"}, {"EXIT", "RESTART"}}) {
    // The sheet of the pass before is still open, and the next path has to begin at the pause
    // menu.
    close_match_menu_panels(*runtime);
    show_match_pause_menu(*runtime);
    for (const char* button : buttons) answer(button);
    const auto& sheet = *ui::frontend_dialogs::dialog_top();
    EXPECT_EQ(sheet.background.surface.width, sheet.root().common.width) << sheet.name;
    EXPECT_EQ(sheet.background.surface.height, sheet.root().common.height) << sheet.name;
  }
}

TEST_F(MatchQuestions, TheSettingsSheetTellsHowTheMatchIsPlayed) {
  world().commander_rule = 2;
  world().ai_difficulty = 2;
  world().units_per_player = 123;
  world().sight_rules = 3;
  show_match_pause_menu(*runtime);
  answer("MISSION");
  std::string texts;
  for (const auto& gadget : ui::frontend_dialogs::dialog_top()->resources.layout) {
    const auto* label = std::get_if<ui::gui_layout::LabelFields>(&gadget.fields);
    // The line break marks the end of a label, so "123\n" isn't found in a label such as "1234".
    if (label) texts += label->text + "\n";
  }
  for (const char* value : {"Deathmatch\n", "Hard\n", "123\n", "Unmapped\n", "Circular\n"}) {
    EXPECT_NE(texts.find(value), std::string::npos) << value << "isn't in\n" << texts;
  }
}
