// Saving and loading from the menus, in missions and between them.
#include <SDL3/SDL.h>
#include <gmock/gmock.h>

#include <fstream>
#include <set>

#include "../quiet-program.h"
#include "app/controls/input/dispatch.h"
#include "app/controls/pad/pad-state.h"
#include "app/core/options/options.h"
#include "app/core/services/offline-services.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/match-clock.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/match-entry.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/campaign/mission-start.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/saves/load-match.h"
#include "app/screens/saves/offered-games.h"
#include "app/screens/saves/save-dialogs.h"
#include "app/screens/saves/save-load-state.h"
#include "app/screens/saves/save-match.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/next-game.h"
#include "checks/headless/headless-match.h"
#include "checks/match-dialogs/panel-clicks.h"
#include "checks/synthetic-clicks.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/sight/match-knowledge.h"
#include "ui/dialogs/dialog-composition.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/engine-settings/settings.h"
#include "ui/gadgets/gadget-state.h"
#include "ui/gadgets/lists/panel-scrolling.h"
#include "ui/gadgets/panel-focus.h"
#include "ui/screens/screen-registry.h"

using namespace zq;
using namespace zq::app;
using testing::HasSubstr;

namespace {

// A quiet program with its campaigns discovered and helpers that work the dialogs as a player
// would. Most helpers act on the top dialog, so a test has to open or close dialogs in the right
// order before it calls them.
struct SavedGames : testing::Test, QuietProgram {
  explicit SavedGames(const char* map = "knoll") {
    // Written before the program starts, because the map is taken from the preferences. The call
    // below is qualified because this struct's own start(), which takes a mission, hides the
    // inherited one.
    std::ofstream{*options.preferences_file} << "zaqmire-preferences 1\n\"Brunmark|SkirmishMap\" \"" << map << "\"\n";
    QuietProgram::start();
    discover_campaigns(*runtime);
  }
  // The dialog stack is reached without a runtime, so dialogs left open here could show up in the
  // next test.
  ~SavedGames() override { ui::frontend_dialogs::reset_dialogs(); }

  CampaignState& campaign() { return campaign_state(*runtime); }
  void start(std::size_t mission) {
    campaign().selected_mission = mission;
    start_campaign_mission(*runtime);
    // ASSERT leaves only this helper, not the test that called it.
    ASSERT_NE(runtime->match, nullptr) << runtime->state.status_text;
  }
  // The picture is thrown away. Tests compose before they look at a dialog because its live panel
  // may not be there yet, as the check in text() shows.
  void draw() {
    present::world_renderer::Surface frame{640, 480, std::vector<u8>(std::size_t{640} * 480 * 3)};
    ui::frontend_dialogs::compose_stack(frame);
  }
  void press(const char* gadget) {  // on the top dialog
    draw();
    EXPECT_TRUE(ui::frontend_dialogs::dialog_click(screen_context(*runtime), gadget)) << gadget;
  }
  // Failures come back as words, so a comparison that fails says whether the dialog or the gadget
  // was not there.
  std::string text(const char* gadget) {
    auto* dialog = ui::frontend_dialogs::dialog_top();
    if (!dialog || !dialog->live) return "no dialog";
    return std::string{gadget_text_by_name(dialog->live->panel, gadget).value_or("no gadget")};
  }
  // Labels are joined without a space, hence expected texts such as "savedCould".
  std::string message() {  // all that the top dialog says
    std::string words;
    const auto* dialog = ui::frontend_dialogs::dialog_top();
    for (const auto& gadget : dialog ? dialog->resources.layout : ui::gui_layout::Layout{}) {
      if (const auto* label = std::get_if<ui::gui_layout::LabelFields>(&gadget.fields)) words += label->text;
    }
    return words;
  }
  // Sends the letters as one text event without key presses, so button shortcuts are not tried
  // here. SDL only borrows the pointer, which has to last until dispatch_event returns.
  void type(const char* letters) {
    bool running = true;
    SDL_Event event{};
    event.type = SDL_EVENT_TEXT_INPUT;
    event.text.text = letters;
    dispatch_event(*runtime, event, running);
  }
  void choose(i32 row) {  // of the list
    draw();
    auto& panel = ui::frontend_dialogs::dialog_top()->live->panel;
    // Setting the row is followed by the list's own handler, so that whatever depends on the
    // choice, such as the name to be saved, follows it. A dialog must be open.
    ui::gui_input::set_list_selection(panel, "GAMES", row);
    ui::gui_layout::find_gadget_record(panel.owner->records, "GAMES")->list.on_select(panel, row);
  }
  void double_click_row(i32 row) {
    const Rect32 list = panel_gadget_rect(*runtime, "GAMES");
    auto& records = ui::frontend_dialogs::dialog_top()->live->panel.owner->records;
    const i32 height = ui::gui_layout::find_gadget_record(records, "GAMES")->list.item_height;
    // Aims a little inside the row: with rows 16 high, row 1 would be hit 22 below the top of the
    // list.
    const MapPoint at{list.left + 10, list.top + 6 + row * height};
    // A whole single click goes first, as it does with a real mouse; the second press then carries
    // a click count of 2.
    click_check_point(*runtime, at);
    send_check_pointer(*runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, at, SDL_BUTTON_LEFT, 2);
    send_check_pointer(*runtime, SDL_EVENT_MOUSE_BUTTON_UP, at, SDL_BUTTON_LEFT, 2);
  }
  void hold(SDL_Keycode key) {  // since before the top dialog opened
    bool running = true;
    SDL_Event event{};
    event.type = SDL_EVENT_KEY_DOWN;
    event.key.key = key;
    // The repeat flag marks a key that was already down, which the dialog must not take for a new
    // press.
    event.key.repeat = true;
    dispatch_event(*runtime, event, running);
  }
  // Counts the games found in the save folders, not the rows that a dialog shows.
  std::size_t saved() { return ui::frontend::savegame_build_list(save_roots(*runtime)).size(); }
};

// TEST_F builds its fixture without arguments, so another map needs a type of its own.
struct SavedGamesOfTheFjord : SavedGames {
  SavedGamesOfTheFjord() : SavedGames("fjord") {}
};

}  // namespace

TEST_F(SavedGames, AMissionGoesOnWhereItWasSaved) {
  start(1);
  for (int i = 0; i < 60; ++i) step_match_simulation(*runtime);
  const std::string map = campaign().campaign.mission_name;
  const u64 world = match_world_digest(*runtime);
  show_match_pause_menu(*runtime);
  press("SAVEGAME");
  draw();
  // A name may neither contain a separator nor lead to the folder above. The dialog stays open
  // after each refusal, so the next name is typed into the same box.
  for (const char* refused : {"", "Hill/5", ".."}) {
    while (!text("GAMENAME").empty()) press_check_key(*runtime, SDLK_BACKSPACE);
    type(refused);
    // Both dialogs use the panel of loadgame.gui, so the button that saves is called LOAD too.
    press("LOAD");
    EXPECT_EQ(saved(), 0u) << refused;
  }
  while (!text("GAMENAME").empty()) press_check_key(*runtime, SDLK_BACKSPACE);
  type("Hill 5");
  press("LOAD");
  EXPECT_EQ(saved(), 1u) << runtime->state.status_text;

  // Moves the world on, so that an equal digest after loading can only come from the file.
  for (int i = 0; i < 30; ++i) step_match_simulation(*runtime);
  EXPECT_NE(match_world_digest(*runtime), world);
  press("LOADGAME");
  press("LOAD");
  ASSERT_NE(runtime->match, nullptr) << runtime->state.status_text;
  EXPECT_EQ(ui::frontend_dialogs::dialog_count(), 0u);
  EXPECT_FALSE(match_menu_shown(*runtime));
  EXPECT_TRUE(campaign().session_active);
  EXPECT_EQ(campaign().campaign.mission_name, map);
  EXPECT_EQ(match_world_digest(*runtime), world);
}

TEST_F(SavedGames, AMatchGoesOnWhenTheFilesOfASavedOneAreMissing) {
  start_benchmark_skirmish(*runtime);
  ASSERT_TRUE(save_match_game(*runtime, folder / "skirmish.sav", "skirmish", 1));
  // Only the name is changed, so the second save refers to a map that does not exist. The name is
  // UTF-8 here, while the status text shows the same letter as the single byte F6.
  selected_map(*runtime).name = "sunken H\u00F6he";
  ASSERT_TRUE(save_match_game(*runtime, folder / "elsewhere.sav", "elsewhere", 1));
  const auto* match = runtime->match.get();
  EXPECT_FALSE(load_saved_game(*runtime, folder / "elsewhere.sav"));
  EXPECT_EQ(runtime->state.status_text, "Saved map 'sunken H\xF6he' is not available");
  // The same object must still be there: a load that fails may not end the match that is running.
  EXPECT_EQ(runtime->match.get(), match);
  EXPECT_TRUE(load_saved_game(*runtime, folder / "skirmish.sav")) << runtime->state.status_text;
}

// This map has ore at its edge, where only some of a match's features are placed anew.
TEST_F(SavedGames, ASkirmishAgainstTheComputerGoesOnWhereItWasSaved) {
  start_benchmark_skirmish(*runtime);
  // Makes sure that the preference took effect, since on another map the test would prove less.
  ASSERT_EQ(selected_map(*runtime).name, "knoll");
  for (int i = 0; i < 400; ++i) step_match_simulation(*runtime);
  const u64 world = match_world_digest(*runtime);
  const auto file = folder / "skirmish.sav";
  ASSERT_TRUE(save_match_game(*runtime, file, "skirmish", 1)) << runtime->state.status_text;
  for (int i = 0; i < 30; ++i) step_match_simulation(*runtime);
  ASSERT_TRUE(load_saved_game(*runtime, file)) << runtime->state.status_text;
  EXPECT_EQ(match_world_digest(*runtime), world);
  EXPECT_TRUE(match_services(*runtime).offline.pump_announcements().empty()) << "nobody was switched on";
}

// From the first building to the last fight, with builders at work, squads on their way and the dead still seeing.
TEST_F(SavedGamesOfTheFjord, ALoadedSkirmishIsPlayedTickForTickAsTheSavedOneWas) {
  // The saves fall on ticks 600, 1350 and so on every 750 ticks, the last on 11100.
  constexpr int ticks_between = 600, ticks_compared = 150, saves = 15;
  start_benchmark_skirmish(*runtime);
  ASSERT_EQ(selected_map(*runtime).name, "fjord");
  const auto play = [&](int ticks) {
    for (int i = 0; i < ticks; ++i) step_match_simulation(*runtime);
    // The word of the random generator and the coverage grids are compared beside the digest, so a
    // difference in either fails the test too.
    return std::tuple{match_world_digest(*runtime), runtime->match->random.word,
                      runtime->match->knowledge->coverage_grids};
  };
  // play(0) is only named for its type here and does not run.
  std::vector<decltype(play(0))> played;
  for (int i = 0; i < saves; ++i) {
    play(ticks_between);
    ASSERT_TRUE(save_match_game(*runtime, folder / std::to_string(i), "", 1)) << runtime->state.status_text;
    // What is kept is the state 150 ticks after the save, not at the save, so the loaded match has
    // to develop alike and not just look alike.
    played.push_back(play(ticks_compared));
  }
  for (int i = 0; i < saves; ++i) {
    // Loading starts when all saves have been played, so the first load replaces a match that is
    // more than 10000 ticks further on.
    ASSERT_TRUE(load_saved_game(*runtime, folder / std::to_string(i))) << runtime->state.status_text;
    const std::string loaded = runtime->state.status_text;
    EXPECT_TRUE(play(ticks_compared) == played[i]) << loaded;
  }
}

TEST_F(SavedGames, TheWayThroughACampaignIsKept) {
  start(0);
  // The mission is not played out. An outcome of 1 counts as won: keep_finished_match moves the
  // selection on to mission 1, and mission 0 is a W after loading.
  runtime->endgame.make().outcome = 1;
  keep_finished_match(*runtime);
  const std::size_t next = campaign().selected_mission;
  EXPECT_EQ(next, 1u);
  open_save_dialog(*runtime);
  draw();
  type("half way");
  const auto saves = save_roots(*runtime).saves;
  // Goes up two levels only, because the link made next takes the name of the folder between.
  // Three obstacles follow in turn, and after each the dialog must still hold the typed name, so
  // that pressing LOAD again is enough.
  create_directories(saves.parent_path().parent_path());
  create_directory_symlink("/sys", saves.parent_path());  // where nobody can make a folder
  press("LOAD");
  EXPECT_THAT(message(), testing::Not(testing::HasSubstr("No such file")));
  press("OK");
  remove(saves.parent_path());
  create_directories(saves.parent_path());
  std::ofstream{saves} << "no folder";
  press("LOAD");
  EXPECT_THAT(message(), testing::StartsWith("half way is not savedCould not write"));
  press("OK");
  ASSERT_TRUE(save_dialog_open(*runtime));
  remove(saves);
  // A link to itself fails with an error when followed, which is a different case from a folder
  // that is not there.
  create_directory_symlink(saves, saves);  // into which nobody can look
  press("LOAD");
  EXPECT_THAT(message(), testing::StartsWith("half way is not savedCould not write"));
  press("OK");
  // With the last obstacle gone there is no save folder at all, so saving has to create it.
  remove(saves);
  press("LOAD");
  EXPECT_EQ(ui::frontend_dialogs::dialog_count(), 0u) << message();

  release_endgame(*runtime);
  // Progress is wiped first, so the mission and the W checked below must come from the file.
  campaign().selected_mission = 0;
  frontend_session(*runtime).state.mission_results.fill('U');
  load(*runtime, Screen::single_player);
  open_load_dialog(*runtime);
  press("CANCEL");
  open_load_dialog(*runtime);
  draw();
  for (const SDL_Keycode key : {SDLK_RETURN, SDLK_KP_ENTER, SDLK_SPACE}) {
    hold(key);
    ASSERT_TRUE(load_dialog_open(*runtime)) << SDL_GetKeyName(key) << " has pressed the menu's button only";
  }
  press("LOAD");
  // A game saved between missions holds no match, so loading it leads to the briefing.
  EXPECT_EQ(runtime->state.screen, Screen::briefing) << runtime->state.status_text;
  EXPECT_EQ(campaign().selected_mission, next);
  EXPECT_EQ(frontend_session(*runtime).state.mission_results[0], 'W');
}

TEST_F(SavedGames, TellWhatTheyAre) {
  open_load_dialog(*runtime);
  EXPECT_EQ(ui::frontend_dialogs::dialog_kind(), ui::frontend_dialogs::DialogKind::message_box) << "there are none";
  press("OK");
  // The message lay on top of the load dialog, which must still be there once it is closed.
  EXPECT_TRUE(load_dialog_open(*runtime));
  press("CANCEL");
  start(0);
  for (const char* name : {"first", "second"}) {
    const auto path = save_roots(*runtime).saves / (std::string{name} + ".SAV");
    ASSERT_TRUE(save_match_game(*runtime, path, name, 1));
    // Two files written in quick succession may carry the same time. An hour between them fixes
    // the order, newest first.
    if (*name == 'f') last_write_time(path, std::filesystem::last_write_time(path) - std::chrono::hours{1});
  }
  open_save_dialog(*runtime);
  draw();
  EXPECT_EQ(text("GAMETYPE"), "Single");
  EXPECT_EQ(text("TIME"), "00:00:00");
  EXPECT_EQ(text("CAMPAIGN"), "Coalition Campaign");
  // Deleting moves the choice on to the next game, so the box shows second and then first. In the
  // last round nothing is left to delete.
  for (const char* left : {"second", "first", ""}) {
    EXPECT_EQ(text("GAMENAME"), left);
    if (*left) press("DELETE");
  }
  EXPECT_EQ(saved(), 0u);
}

TEST_F(SavedGames, AreThereWhateverRulesThePlayerChanges) {
  start_benchmark_skirmish(*runtime);
  ui::engine_settings::EngineSettings settings = engine_settings(*runtime);
  settings.hack_overrides = {{"ui.whiteboard", true, {}}};
  // The override stays in the settings and only developer_mode changes. The first pass finds no
  // games and saves plain, the second loads plain and saves changed, and the third loads both and
  // writes plain again, which leaves two files.
  for (const bool changed : {false, true, false}) {
    settings.developer_mode = changed;
    leave_match(*runtime);
    apply_engine_settings(*runtime, settings);
    for (const auto& game : find_saved_games(*runtime)) {
      EXPECT_TRUE(load_saved_game(*runtime, game.file.path)) << runtime->state.status_text;
    }
    // Only needed in the first pass; later a loaded match is already running.
    if (!runtime->match) start_skirmish(*runtime, run_unit_limit(*runtime));
    const auto file = save_roots(*runtime).saves / (changed ? "changed.SAV" : "plain.SAV");
    ASSERT_TRUE(save_match_game(*runtime, file, "one", 1)) << runtime->state.status_text;
  }
  EXPECT_EQ(saved(), 2u);
}

TEST_F(SavedGames, DeletingOneWithADotInItsNameSparesTheOthers) {
  start(0);
  const auto saves = save_roots(*runtime).saves;
  ASSERT_TRUE(save_match_game(*runtime, saves / "hill.SAV", "hill", 1));
  // Makes this one the older, so the dialog opens with hill.2 chosen.
  last_write_time(saves / "hill.SAV", std::filesystem::last_write_time(saves / "hill.SAV") - std::chrono::hours{1});
  // The title differs from the file name on purpose. Cutting hill.2 at its dot once more would
  // give hill, which is the other game.
  ASSERT_TRUE(save_match_game(*runtime, saves / "hill.2.SAV", "hill.2.late", 1));
  open_save_dialog(*runtime);
  press("DELETE");
  EXPECT_TRUE(exists(saves / "hill.SAV"));
  EXPECT_FALSE(exists(saves / "hill.2.SAV"));
}

TEST_F(SavedGames, ANewNameNeverReplacesAnotherGame) {
  start(0);
  show_match_pause_menu(*runtime);
  const auto titles = [&] {
    // A multiset, so a game that was saved twice under one title would show up as an extra entry.
    std::multiset<std::string> all;
    for (const auto& game : find_saved_games(*runtime)) all.insert(game.title);
    return all;
  };
  // What follows the last dot is no part of a file's name, so all of these would go to the same file.
  const std::multiset<std::string> names{"Hill 1.5", "Hill 1.6", "Hill 1", ".5", ".6"};
  // The first round creates five games, the second saves under the same five titles. CHOICE2
  // answers No and CHOICE1 Yes, so each name is asked about twice before it is replaced.
  for (int i = 0; i < 2; ++i) {
    for (const std::string& name : names) {
      open_save_dialog(*runtime);
      draw();
      while (!text("GAMENAME").empty()) press_check_key(*runtime, SDLK_BACKSPACE);
      type(name.c_str());
      press_check_key(*runtime, SDLK_RETURN);
      if (i > 0) {  // the game is asked for first
        press("CHOICE2");
        ASSERT_TRUE(save_dialog_open(*runtime)) << "No leaves the name to be changed";
        press_check_key(*runtime, SDLK_RETURN);
        press("CHOICE1");
      }
      ASSERT_FALSE(save_dialog_open(*runtime)) << name;
    }
    EXPECT_EQ(titles(), names) << "the second time each replaces itself";
  }
}

TEST_F(SavedGames, TheChosenOneIsReplacedOfTwoWithOneTitle) {
  start(0);
  const auto saves = save_roots(*runtime).saves;
  const auto long_ago = std::filesystem::file_time_type::clock::now() - std::chrono::hours{1};
  ASSERT_TRUE(save_match_game(*runtime, saves / "Hill 1.SAV", "Hill 1.5", 1));
  // The copy has the same title inside, so only its file tells the two apart. With its time set
  // back an hour it becomes row 1, below the original.
  copy_file(saves / "Hill 1.SAV", saves / "Hill 1 (2).SAV");
  const auto replace = [&](i32 row) {
    open_save_dialog(*runtime);
    choose(row);
    press("LOAD");
    EXPECT_EQ(message(), "Replace Hill 1.5?");
    press("CHOICE1");
  };
  last_write_time(saves / "Hill 1 (2).SAV", long_ago);
  const auto written = last_write_time(saves / "Hill 1.SAV");
  replace(1);
  // An unchanged time shows that the file of the other row was not written.
  EXPECT_EQ(last_write_time(saves / "Hill 1.SAV"), written);
  EXPECT_GT(last_write_time(saves / "Hill 1 (2).SAV"), long_ago);

  // Now the name Hill 1.SAV is free again. Replacing the remaining game must still write to its
  // own file, or there would be two.
  remove(saves / "Hill 1.SAV");
  replace(0);
  EXPECT_EQ(saved(), 1u) << "there is no second one again";
}

TEST_F(SavedGames, WhoHasNoKeyboardCanSaveAgainAndAgain) {
  start(0);
  show_match_pause_menu(*runtime);
  // Makes the program believe that a pad is in use. The dialog then has to suggest a name itself,
  // and a new one each time, so that Return alone saves without replacing anything.
  pad_state(*runtime).forced_used = true;
  for (const char* name : {"First Light, 0 min", "First Light, 0 min (2)"}) {
    open_save_dialog(*runtime);
    draw();
    EXPECT_EQ(text("GAMENAME"), name);
    press_check_key(*runtime, SDLK_RETURN);
    EXPECT_FALSE(save_dialog_open(*runtime)) << name;
  }
  open_save_dialog(*runtime);
  press("DELETE");
  EXPECT_EQ(saved(), 2u) << "the new one can't be deleted";
}

TEST_F(SavedGames, APanelWithoutAListSaysThatThereIsNothing) {
  start(0);
  ASSERT_TRUE(save_match_game(*runtime, save_roots(*runtime).saves / "one.SAV", "one", 1));
  const auto file = assets.read("guis/loadgame.gui").bytes;
  std::string layout{file.begin(), file.end()};
  // Renames the list throughout the layout. Both words have five letters, and the loop ends
  // because OTHER does not contain GAMES.
  for (std::size_t at; (at = layout.find("GAMES")) != layout.npos;) layout.replace(at, 5, "OTHER");
  std::filesystem::create_directories(folder / "over/guis");
  std::ofstream{folder / "over/guis/loadgame.gui"} << layout;
  // The store is exchanged while the program runs, so the dialogs opened from here on read the
  // changed panel.
  assets = AssetStore{{folder / "over", test::program_folder() / "Content"}, 10'000};
  assets.discover("", {});
  show_match_pause_menu(*runtime);
  const struct {
    void (*open)(Runtime&);
    const char *button, *said;
  } cases[] = {{open_load_dialog, "LOAD", "No saved games in the preferences directory yet."},
               {open_save_dialog, "DELETE", "No saved games to delete."}};
  for (const auto& c : cases) {
    c.open(*runtime);
    press(c.button);
    EXPECT_EQ(runtime->state.status_text, c.said);
    EXPECT_EQ(ui::frontend_dialogs::dialog_kind(), ui::frontend_dialogs::DialogKind::message_box);
    // OK closes the message and CANCEL the dialog under it, so the next case starts from the pause
    // menu.
    press("OK");
    press("CANCEL");
  }
  // A game does exist, so DELETE on a panel that cannot show it must leave it alone.
  EXPECT_EQ(saved(), 1u);
}

TEST_F(SavedGames, AMessageTellsWhyAPanelCannotBeRead) {
  start(0);
  std::filesystem::create_directories(folder / "over/guis");
  // The text breaks off in the middle of a value, so the panel cannot be parsed.
  std::ofstream{folder / "over/guis/loadgame.gui"} << "[GADGET0] { [COMMON] { id=";
  assets = AssetStore{{folder / "over", test::program_folder() / "Content"}, 10'000};
  assets.discover("", {});
  show_match_pause_menu(*runtime);
  for (const char* button : {"SAVEGAME", "LOADGAME"}) {
    press(button);
    EXPECT_EQ(ui::frontend_dialogs::dialog_kind(), ui::frontend_dialogs::DialogKind::message_box) << button;
    EXPECT_THAT(runtime->state.status_text, HasSubstr("loadgame.gui"));
    press("OK");
    // The pause menu must be back after the message, or the next button could not be pressed.
    EXPECT_TRUE(ingame_menu_column_shown(*runtime));
  }
}

TEST_F(SavedGames, ADoubleClickDeletesOneGame) {
  start(0);
  for (const char* name : {"one", "two", "three"}) {
    ASSERT_TRUE(save_match_game(*runtime, save_roots(*runtime).saves / (std::string{name} + ".SAV"), name, 1));
  }
  show_match_pause_menu(*runtime);
  open_save_dialog(*runtime);
  const Rect32 button = panel_gadget_rect(*runtime, "DELETE");
  const MapPoint at{button.left + 5, button.top + 5};
  click_check_point(*runtime, at);
  // The first click has already deleted a game and another one has moved up. This second press
  // belongs to the same double click and must not delete that one too; the single click further
  // down may.
  send_check_pointer(*runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, at, SDL_BUTTON_LEFT, 2);
  send_check_pointer(*runtime, SDL_EVENT_MOUSE_BUTTON_UP, at, SDL_BUTTON_LEFT, 2);
  EXPECT_EQ(saved(), 2u);
  click_check_point(*runtime, at);
  EXPECT_EQ(saved(), 1u);
}

TEST_F(SavedGames, NoKeyAndNoClickOnTheListTouchesASavedGame) {
  start(0);
  const auto saves = save_roots(*runtime).saves;
  const auto long_ago = std::filesystem::file_time_type::clock::now() - std::chrono::hours{1};
  for (const std::string name : {"one", "two"}) {
    ASSERT_TRUE(save_match_game(*runtime, saves / (name + ".SAV"), name, 1));
    // Set back an hour, so that any write to either file changes its time visibly.
    last_write_time(saves / (name + ".SAV"), long_ago);
  }
  // Read back and not taken from long_ago, since a file system may store times more coarsely.
  const auto written = last_write_time(saves / "one.SAV");
  show_match_pause_menu(*runtime);
  open_save_dialog(*runtime);
  // In the save dialog a double click only takes over the name; in the load dialog it loads.
  double_click_row(0);
  EXPECT_EQ(text("GAMENAME"), "two");
  for (const char* letter : {" ", "d", "d", "s", "l", "c", "x"}) {
    // Each letter arrives as a key and as text, as from a real keyboard, and none may work a
    // button. The box grows from two to "two ddslcx", Backspace takes the x away, and neither the
    // tab nor the UTF-8 letter after it is accepted.
    press_check_key(*runtime, static_cast<u32>(*letter));
    type(letter);
  }
  press_check_key(*runtime, SDLK_BACKSPACE);
  type("\t\xC3\xA4");
  ASSERT_TRUE(save_dialog_open(*runtime));
  EXPECT_EQ(text("GAMENAME"), "two ddslc");
  for (const char* file : {"one.SAV", "two.SAV"}) EXPECT_EQ(last_write_time(saves / file), written) << file;

  type(std::string(200, 'W').c_str());  // far wider than the box
  const auto& box = std::get<ui::gui_layout::TextBoxFields>(panel_gadget("GAMENAME")->fields);
  // The nine characters already in the box count towards the limit.
  EXPECT_EQ(std::ssize(text("GAMENAME")), box.maxchars);
  press_check_key(*runtime, SDLK_RETURN);
  EXPECT_FALSE(save_dialog_open(*runtime));
  // The long name is a new one, so it adds a third game and replaces neither of the others.
  EXPECT_EQ(saved(), 3u);
}

TEST_F(SavedGames, ADoubleClickLoadsOne) {
  start(0);
  ASSERT_TRUE(save_match_game(*runtime, save_roots(*runtime).saves / "one.SAV", "one", 1));
  const u64 world = match_world_digest(*runtime);
  // Without these steps the world would equal the saved one even if nothing were loaded.
  for (int i = 0; i < 30; ++i) step_match_simulation(*runtime);
  show_match_pause_menu(*runtime);
  open_load_dialog(*runtime);
  double_click_row(0);
  EXPECT_EQ(ui::frontend_dialogs::dialog_count(), 0u);
  EXPECT_EQ(match_world_digest(*runtime), world);
}
