// A phone cuts the dialogs over a match up, and has their parts where there is room. Fingers find them there.
#include <gtest/gtest.h>

#include <array>

#include "app/controls/touch/fingers/gadget-search.h"
#include "app/core/runtime/runtime.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/menus/pause-menu.h"
#include "app/program/frame.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/pictures/phone-menu.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/saves/save-dialogs.h"
#include "app/screens/saves/save-match.h"
#include "checks/synthetic-clicks.h"
#include "checks/touch/touch-run.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/gadgets/gadget-state.h"
#include "windowed-game.h"

using namespace zq;
using namespace zq::app;

namespace {

// Finds a gadget by name in the topmost dialog and taps where the phone shows it. Its place counts
// from the dialog's panel, so both are added and scaled before the point is moved to the cut-up
// picture. A dialog has to be open already. A failed ASSERT only leaves this helper, and the
// calling test goes on.
void tap_on_dialog(Runtime& runtime, controls_check::TouchRun& run, const char* gadget, i32 row = 0,
                   bool twice = false) {
  const auto& dialog = *ui::frontend_dialogs::dialog_top();
  const auto& panel = dialog.root().common;
  const i32 index = ui::frontend_dialogs::dialog_find(dialog, gadget);
  // Zero fails as well as a negative index, so the first entry of the layout never passes for a
  // gadget.
  ASSERT_GT(index, 0) << gadget;
  const auto& place = dialog.resources.layout[static_cast<std::size_t>(index)].common;
  // A button 24 high is tapped at 12, its middle. A list 200 high is tapped at 14 for row 0 and at
  // 42 for row 1. Rows below the middle of a list cannot be reached, as the depth stops there.
  const i32 depth = std::min(place.height / 2, 14 + 28 * row);  // of a list
  const f64 scale = match_dialog_scale(runtime);
  f32 x = static_cast<f32>((panel.xpos + place.xpos + place.width / 2) * scale),
      y = static_cast<f32>((panel.ypos + place.ypos + depth) * scale);
  // Changes x and y in place, so the bounds below are checked for the point that the finger really
  // touches.
  point_out_of_phone_menu(runtime, x, y);
  EXPECT_LT(x, runtime.layout.canvas_width);
  EXPECT_LT(y, runtime.layout.canvas_height);
  twice ? run.double_tap({x, y}) : run.tap({x, y});
}

// The tests take this apart with auto& [game, runtime, run], so the number and order of the
// members must stay as they are. The order also counts for building: the runtime belongs to the
// game, and the run needs the runtime.
struct PhoneSkirmish {
  WindowedGame game;
  Runtime& runtime = *game.runtime;
  controls_check::TouchRun run{runtime};

  PhoneSkirmish(i32 width, i32 height) : game{width, height} { run.start_skirmish(); }
};

}  // namespace

// Held sideways and upright, CANCEL must close the save dialog alone and leave the pause menu
// below it standing.
TEST(PhoneDialogs, AFingerLeavesTheDialogThatSavesAGame) {
  for (const auto& [width, height] : {std::pair{844, 390}, {390, 844}}) {
    SCOPED_TRACE(width);
    PhoneSkirmish phone{width, height};
    auto& [game, runtime, run] = phone;
    run.reset();
    show_match_pause_menu(runtime);
    open_save_dialog(runtime);
    run.step();
    ASSERT_TRUE(save_dialog_open(runtime));
    tap_on_dialog(runtime, run, "CANCEL");
    EXPECT_FALSE(save_dialog_open(runtime));
    EXPECT_TRUE(match_menu_shown(runtime));
  }
}

TEST(PhoneDialogs, AFingerOnTheGameThatIsLitTakesItsNameAndDeletesOnlyAfterAQuestion) {
  PhoneSkirmish phone{390, 844};
  auto& [game, runtime, run] = phone;
  run.reset();
  // The game is saved before the dialog opens, so that its list has a row to tap.
  const auto file = save_roots(runtime).saves / "hill.SAV";
  ASSERT_TRUE(save_match_game(runtime, file, "hill", 1));
  show_match_pause_menu(runtime);
  open_save_dialog(runtime);
  run.step();
  const auto name = [] {
    return ui::gui_input::gadget_text_by_name(ui::frontend_dialogs::dialog_top()->live->panel, "GAMENAME");
  };
  // Were the name there already, the same check after the tap would prove nothing.
  EXPECT_NE(name(), "hill");
  tap_on_dialog(runtime, run, "GAMES", 1);  // behind the row for a new game
  EXPECT_EQ(name(), "hill");
  // CHOICE2 must keep the file and CHOICE1 must delete it. The file is looked for after DELETE and
  // before the answer, so the second round also shows that CHOICE2 has left it alone.
  for (const char* answer : {"CHOICE2", "CHOICE1"}) {
    tap_on_dialog(runtime, run, "DELETE");
    EXPECT_TRUE(exists(file));
    tap_on_dialog(runtime, run, answer);
  }
  EXPECT_FALSE(exists(file));
  EXPECT_TRUE(save_dialog_open(runtime));
}

TEST(PhoneDialogs, NothingMovesWhenACampaignWithFewerMissionsIsChosen) {
  for (const auto& [width, height] : {std::pair{844, 390}, {390, 844}}) {
    SCOPED_TRACE(width);
    WindowedGame game{width, height};
    Runtime& runtime = *game.runtime;
    load(runtime, Screen::single_player);
    load(runtime, Screen::any_mission);
    // Loads a campaign's missions, fills the lists anew and keeps only where each piece stands in
    // the window, not what it is cut from. Arrays make two results comparable with ==, number by
    // number and in the same order.
    const auto places = [&](std::size_t campaign) {
      load_campaign_missions(runtime, campaign);
      fill_campaign_lists(runtime);
      std::vector<std::array<i32, 4>> windows;
      for (const auto& [source, window] : phone_menu_pieces(runtime))
        windows.push_back({window.x, window.y, window.width, window.height});
      return windows;
    };
    const auto& state = campaign_state(runtime);
    ASSERT_GT(state.campaign_names.size(), 1u);
    const auto before = places(1);
    // A copy, because state is a reference and the next call of places changes what it shows.
    const std::size_t missions = state.mission_titles.size();
    // Two empty results would be equal too.
    EXPECT_FALSE(before.empty());
    EXPECT_EQ(places(0), before);  // the training
    // The comparison only means something if campaign 0 really has fewer missions than campaign 1.
    EXPECT_LT(state.mission_titles.size(), missions);
  }
}

TEST(PhoneDialogs, TwoQuickTapsFillTwoSeatsOfASkirmishAndAHeldButtonTellsWhatItDoes) {
  WindowedGame game{390, 844};
  Runtime& runtime = *game.runtime;
  controls_check::TouchRun run{runtime};
  load(runtime, Screen::single_player);
  exercise_click(runtime, "Skirmish");
  // A point 9 in from the gadget's upper left corner, moved to where the phone shows it at the
  // time of the call.
  const auto place_of = [&](const char* gadget) {
    const auto& place = widget(runtime, gadget)->common;
    FramePoint at{static_cast<f32>(place.xpos + 9), static_cast<f32>(place.ypos + 9)};
    point_out_of_phone_menu(runtime, at.x, at.y);
    return at;
  };
  // Both points are taken before the first tap. If that tap rearranged the menu, the second would
  // miss its seat, which is what the message below tells.
  const FramePoint seats[] = {place_of("Player2"), place_of("Player3")};
  for (const FramePoint& at : seats) run.tap(at, 50);
  const FrontendSession& session = frontend_session(runtime);
  EXPECT_TRUE(session.skirmish.slots[2].enabled());
  EXPECT_TRUE(session.skirmish.slots[3].enabled()) << "it has moved";

  // Copied before the button is held, as session is a reference. No dialog may be open yet either,
  // so that the one found afterwards comes from the hold, which must not change the setting as a
  // tap might.
  const i32 mapping = session.preferences.skirmish_rules.mapping;
  EXPECT_EQ(ui::frontend_dialogs::dialog_top(), nullptr);
  run.hold_release(place_of("Mapping"));
  EXPECT_NE(ui::frontend_dialogs::dialog_top(), nullptr);
  EXPECT_EQ(session.preferences.skirmish_rules.mapping, mapping);
}

// One tap only picks the row and leaves the dialog open. Two quick ones load the game, and both
// the dialog and the pause menu go. The saved game is at row 0 here, while the save dialog has it
// at row 1.
TEST(PhoneDialogs, ADoubleTapOnASavedGameLoadsIt) {
  PhoneSkirmish phone{844, 390};
  auto& [game, runtime, run] = phone;
  run.reset();
  ASSERT_TRUE(save_match_game(runtime, save_roots(runtime).saves / "hill.SAV", "hill", 1));
  show_match_pause_menu(runtime);
  open_load_dialog(runtime);
  run.step();
  tap_on_dialog(runtime, run, "GAMES");
  EXPECT_TRUE(load_dialog_open(runtime));
  tap_on_dialog(runtime, run, "GAMES", 0, true);
  EXPECT_FALSE(load_dialog_open(runtime));
  EXPECT_FALSE(match_menu_shown(runtime));
}

TEST(PhoneDialogs, AFingerFarFromAllThatAMenuShowsMeansNothing) {
  WindowedGame game{844, 390};
  Runtime& runtime = *game.runtime;
  for (const Screen screen : {Screen::single_player, Screen::new_campaign}) load(runtime, screen);
  const auto pieces = phone_menu_pieces(runtime);
  ASSERT_FALSE(pieces.empty());
  u32 far = 0;
  // Tries a grid of 84 by 39 points, 10 apart. Those nearer than 25 to a piece are left out, since
  // a finger there may well mean that piece.
  for (i32 y = 5; y < 390; y += 10) {
    for (i32 x = 5; x < 844; x += 10) {
      const ui::display_layout::MenuPoint at{static_cast<f32>(x), static_cast<f32>(y)};
      const auto near = [&](const auto& piece) { return distance_to(piece, at) < 25; };
      if (std::ranges::any_of(pieces, near)) continue;
      // From the window to the 640 by 480 canvas: 425, 195 becomes about 322, 240. The next call
      // then takes it into the menu's own coordinates, as for a finger that comes down.
      FramePoint point{at.x * 640 / 844, at.y * 480 / 390};
      point_into_phone_menu(runtime, SDL_EVENT_FINGER_DOWN, point.x, point.y);
      EXPECT_FALSE(touch_dispatch_access::frontend_gadget_at(runtime, point).any) << x << ", " << y;
      ++far;
    }
  }
  // Keeps the test from passing when the pieces leave hardly a point to try.
  EXPECT_GT(far, 100u);
}

TEST(PhoneDialogs, TheEndOfABattleSaysInFullWhyItEnded) {
  for (const auto& [width, height] : {std::pair{844, 390}, {390, 844}}) {
    SCOPED_TRACE(width);
    PhoneSkirmish phone{width, height};
    auto& [game, runtime, run] = phone;
    runtime.options.visuals_dir = std::filesystem::temp_directory_path();
    runtime.match->contest->outcome = 1;
    EndgameState& endgame = runtime.endgame.make();
    endgame.pinned_clock = 1000;
    // Moves the pinned clock on by one before each tick, so the presentation runs without real
    // waiting. After 400 rounds it gives up.
    for (i32 i = 0; i < 400 && endgame.step != EndgameStep::panel; ++i) ++*endgame.pinned_clock, idle_tick(runtime);
    ASSERT_TRUE(end_presentation_shown(runtime));
    for (const EndgameStep step : {EndgameStep::panel, EndgameStep::glamour}) {
      endgame.step = step;
      const auto pieces = phone_menu_pieces(runtime);
      // One single piece must hold the whole line, from 70, 52 to 390, 68, or the sentence would
      // be cut apart. It must also end within the window and keep nine tenths of its height: a
      // piece 100 high has to be shown at least 90 high.
      EXPECT_TRUE(std::ranges::any_of(pieces, [&](const auto& piece) {
        const auto& [source, window] = piece;  // the line stands at 70, 52
        return source.x <= 70 && source.y <= 52 && source.x + source.width >= 390 && source.y + source.height >= 68 &&
               window.x + window.width <= width && window.height * 10 >= source.height * 9;
      })) << static_cast<i32>(step);
    }
    runtime.options.visuals_dir.clear();
    EXPECT_TRUE(phone_menu_pieces(runtime).empty()) << "the campaign's own picture has no parts";
  }
}
