// The dialogs that load and save, used as a player does.
#include "app/files/user-folder/player-folder.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/mission-start.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/saves/save-dialogs.h"
#include "app/screens/saves/save-match.h"
#include "checks/saves/load-dialog-probes.h"
#include "checks/saves/save-checks.h"
#include "data/persist/bank-image.h"
#include "data/persist/bank.h"
#include "saves/saved-game.h"
#include "sim/rules/scenario/player-setups.h"
#include "sim/rules/scenario/scenario.h"
#include "ui/dialogs/dialog-input.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;
namespace persist = data::persist;
using ui::frontend::SavedGame;
using ui::frontend::SavedRadar;

constexpr MapSize usual_windows[] = {{640, 480}, {1280, 960}, {1920, 1080}};

SavedGame listed_game(DialogDriver& driver, i32 row) {
  const auto games = listed_games(driver.runtime);
  driver.require(row < std::ssize(games), joined("GAMES has no row ", row));
  return games[static_cast<std::size_t>(row)];
}

// --- Over the menus ---

// Only a summary, with a picture whose every part can be told from the others.
SavedRadar write_radar_fixture(DialogDriver& driver) {
  SavedRadar radar{94, 70, {}};
  for (i32 y = 0; y < radar.height; ++y) {
    for (i32 x = 0; x < radar.width; ++x) radar.pixels.push_back(static_cast<u8>(x / 3 + y / 2 + 16));
  }
  persist::Bank bank;
  persist::bank_open_account(bank, "Summary");
  persist::bank_set_text(bank, "Description", "Radar picture check");
  for (const char* name : {"Map", "Mission"}) persist::bank_set_text(bank, name, "Radar Check");
  const std::pair<const char*, i32> numbers[] = {
      {"Gametype", 2}, {"Players", 2}, {"Side", 1}, {"Difficulty", 1}, {"Game Time", 1950}};
  for (const auto& [name, number] : numbers) persist::bank_set_int(bank, name, number);
  write_saved_radar(bank, radar);
  const auto path = saves_folder(driver.runtime) / "LSRADAR.SAV";
  create_directories(path.parent_path());
  driver.require(persist::bank_write_file(bank, path, persist::saved_game_description),
                 "cannot write " + path.string());
  return radar;
}

void check_over_single_player(DialogDriver& driver) {
  Runtime& runtime = driver.runtime;
  load(runtime, Screen::main_menu);
  exercise_click(runtime, "SINGLE");
  driver.require_screen(Screen::single_player, "did not reach SINGLE.GUI");
  const Surface menu = driver.picture();
  exercise_click(runtime, "LoadGame");
  driver.require(dialogs::dialog_kind() == dialogs::DialogKind::message_box,
                 "no message says there is no save to load");
  driver.keep_picture("native-loadsave-load-empty");
  driver.activate({"OK"});
  driver.require(load_dialog_open(runtime), "OK did not close the no-saves message");
  driver.tap(SDLK_ESCAPE);

  const SavedRadar radar = write_radar_fixture(driver);
  const SavedGame game = listed_game(driver, row_of_game(driver, "LSRADAR"));
  driver.require(game.radar.pixels == radar.pixels && game.side == 1, "the radar check save reads back changed");
  exercise_click(runtime, "LoadGame");
  driver.require(load_dialog_open(runtime), "LOAD GAME did not list the radar check save");
  const Surface loading = driver.keep_picture("native-loadsave-load-frontend");
  // With a pack of pictures it is a screen of its own, which the pack paints.
  Area panel;
  if (runtime.state.screen == Screen::load_game) {
    const auto& root = frontend_view(runtime).resources.layout.front().common;
    panel = {panel_origin(runtime).x, panel_origin(runtime).y, root.width, root.height};
    verify_load_screen(driver, "the Single Player load");
  } else {
    panel = driver.panel_area();
    verify_saves_backdrop(driver, "the Single Player load");
  }
  driver.require(panel.x == (640 - panel.width) / 2 && panel.y == (480 - panel.height) / 2,
                 joined("the Single Player load panel is at ", panel.x, ",", panel.y));
  driver.require(same_shape(menu, loading), "the load dialog left the Single Player frame size");
  driver.require(darkened(menu, loading, whole_area(menu), panel), "the load dialog did not darken SINGLE.GUI");
  driver.tell(joined("load dialog at ", panel.x, ",", panel.y, " over Single Player"));
  check_saved_preview(driver, game, "LOAD GAME over Single Player");
  driver.keep_picture("native-loadsave-load-radar");
  driver.tap(SDLK_ESCAPE);
  check_load_dialog_leave(driver, {"over Single Player", [&] { exercise_click(runtime, "LoadGame"); },
                                   [&] { return runtime.state.screen == Screen::single_player; }});
}

// --- Over a match ---

struct Paused {
  Surface picture;
  Area menu;
};

Paused open_pause_dialog(DialogDriver& driver, const char* button) {
  Paused paused{driver.picture(), driver.panel_area()};
  driver.activate({button});
  const bool saves = button == std::string_view{"SAVEGAME"};
  driver.require(saves ? save_dialog_open(driver.runtime) : load_dialog_open(driver.runtime),
                 joined(button, " did not open its dialog"));
  open_panel_rect(driver.runtime);
  return paused;
}

Area check_paused_backdrop(DialogDriver& driver, const Paused& paused, const std::string& label) {
  const Surface now = driver.picture();
  const Area panel = driver.panel_area();
  driver.require(same_shape(paused.picture, presented_frame(driver.runtime)),
                 "the " + label + " dialog left the match frame size");
  driver.require(driver.centred(0), joined("the ", label, " dialog is at ", panel.x, ",", panel.y, ", not centred"));
  verify_saves_backdrop(driver, "the " + label);
  driver.require(!changed_outside(paused.picture, now, {panel, paused.menu, driver.settings_button()}),
                 "the " + label + " dialog changed the match outside its panels");
  driver.require(darkened(paused.picture, now, paused.menu, panel),
                 "the " + label + " dialog did not darken the options panel");
  return panel;
}

void type_name(DialogDriver& driver, const char* name) {
  for (i32 i = 0; i < 32; ++i) driver.tap(SDLK_BACKSPACE);
  type_check_text(driver.runtime, name);
}

void check_without_saving(DialogDriver& driver) {
  const std::size_t games = listed_games(driver.runtime).size();
  const auto unwritten = [&] { return listed_games(driver.runtime).size() == games; };
  const auto still_open = [&] { return save_dialog_open(driver.runtime) && unwritten(); };
  open_pause_dialog(driver, "SAVEGAME");
  type_name(driver, "LSPRESS");
  driver.activate({"GAMENAME"});
  driver.require(still_open(), "a click on the save dialog's name field saved or closed it");
  for (const char* button : {"LOAD", "CANCEL", "DELETE"}) {
    check_press_released_away(driver, "in the save dialog over the match", button, still_open);
  }
  driver.activate({"CANCEL"});
  driver.require(driver.shows_pause_menu(), "CANCEL at its drawn position did not close the save dialog");
  driver.require(unwritten(), "CANCEL wrote a save");
}

void save_as(DialogDriver& driver, const std::string& name, bool by_key) {
  open_pause_dialog(driver, "SAVEGAME");
  type_name(driver, name.c_str());
  driver.keep_picture("native-loadsave-save-match");
  const SavedRadar radar = saved_radar(driver.runtime);
  driver.require(!radar.pixels.empty(), "the match has no radar image to save");
  by_key ? driver.tap(SDLK_RETURN) : driver.activate({"LOAD"});
  driver.require(driver.shows_pause_menu(),
                 joined(by_key ? "Return" : "OK", " did not save and close the save dialog"));
  const SavedGame game = listed_game(driver, row_of_game(driver, name));
  driver.require(game.radar.width == radar.width && game.radar.pixels == radar.pixels,
                 name + " does not hold the radar image the match shows");
  const World& world = driver.world();
  const PlayerSetupInfo* setup = sim::scenario::setup_of(world, world.players[world.local_player]);
  driver.require(setup && game.side == setup->side, name + " does not hold the local player's side");
}

void check_previews(DialogDriver& driver) {
  Paused paused = open_pause_dialog(driver, "SAVEGAME");
  driver.keep_picture("native-loadsave-save-preview");
  check_saved_preview(driver, listed_game(driver, 0), "the save dialog");
  const Area save = check_paused_backdrop(driver, paused, "save");
  driver.activate({"CANCEL"});

  paused = open_pause_dialog(driver, "LOADGAME");
  const Surface before = driver.picture();
  const i32 row = row_of_game(driver, "LSRADAR");  // the oldest, and unlike the others
  click_games_row(driver, row);
  const Surface after = driver.keep_picture("native-loadsave-load-match");
  const Area first = games_row(driver, 0), chosen = games_row(driver, row);
  driver.require(
      brightness(after, chosen) > brightness(before, chosen) && brightness(after, first) < brightness(before, first),
      "a click on another GAMES row did not light it");
  verify_lit_row(driver, before, after, chosen);
  check_saved_preview(driver, listed_game(driver, row), "the load dialog over the match");
  const Area load = check_paused_backdrop(driver, paused, "match load");
  driver.activate({"CANCEL"});
  driver.require(driver.shows_pause_menu(), "CANCEL did not return to the paused match");
  driver.tell(joined("save dialog at ", save.x, ",", save.y, ", load dialog at ", load.x, ",", load.y, " on the ",
                     after.width, "x", after.height, " match frame"));
}

void check_over_match(DialogDriver& driver) {
  Runtime& runtime = driver.runtime;
  // The list is sorted by times that may be too coarse to tell these apart.
  const auto fixture = saves_folder(runtime) / "LSRADAR.SAV";
  last_write_time(fixture, last_write_time(fixture) - std::chrono::minutes{1});
  driver.start_skirmish();
  show_match_pause_menu(runtime);
  check_without_saving(driver);
  save_as(driver, "LSCHECK1", true);
  save_as(driver, "LSCHECK2", false);
  check_previews(driver);
  check_load_dialog_leave(driver, {"over the in-game menu", [&] { driver.activate({"LOADGAME"}); },
                                   [&] { return driver.shows_pause_menu(); }});
  open_pause_dialog(driver, "LOADGAME");
  click_games_row(driver, row_of_game(driver, "LSCHECK2"));
  driver.tap(SDLK_RETURN);
  const std::string& report = runtime.state.status_text;
  driver.require(runtime.state.screen == Screen::match && report.starts_with("Loaded LSCHECK2."),
                 "Return did not start the selected save (" + report + ")");
}

void check_centred(DialogDriver& driver, MapSize window) {
  driver.start_skirmish(window);
  show_match_pause_menu(driver.runtime);
  Area panel;
  for (const auto& [button, name] : {std::pair{"SAVEGAME", "save"}, std::pair{"LOADGAME", "load"}}) {
    const std::string label = joined(name, " on ", driver.label(window));
    panel = check_paused_backdrop(driver, open_pause_dialog(driver, button), label);
    driver.tap(SDLK_ESCAPE);
    driver.require(driver.shows_pause_menu(), "Escape did not close the dialog to " + label);
  }
  driver.tell(joined("both dialogs centred at ", panel.x, ",", panel.y, " on the ", driver.label(window), " window"));
}

// --- After a mission ---

// A game without the panel offers none of this. What fails is told as for its other menus.
void check_saved_games_unavailable(const DialogDriver& saves) {
  Runtime& runtime = saves.runtime;
  DialogDriver driver{runtime, "navigation check without maps"};
  exercise_click(runtime, "SINGLE");
  driver.require_screen(Screen::single_player, "SINGLE did not open SINGLE.GUI");
  driver.require(driver.button("LoadGame").grayedout, "Load Game is not grayed out");
  driver.click("LoadGame");
  driver.require(runtime.state.screen == Screen::single_player && !dialogs::dialog_count(),
                 "a grayed-out Load Game took a press");
  driver.keep_picture("native-saved-games-single");

  for (const char* button : {"NewCamp", "Start"}) exercise_click(runtime, button);
  driver.require_screen(Screen::briefing, "the data holds no campaign mission");
  start_campaign_mission(runtime);
  driver.require(runtime.state.screen == Screen::match && runtime.match, "the first mission did not start");
  show_match_pause_menu(runtime);
  driver.require(driver.shows_pause_menu(), "the options panel did not open");
  for (const char* button : {"SAVEGAME", "LOADGAME"}) {
    driver.require(panel_gadget_greyed(button), joined(button, " is not grayed out"));
    driver.activate({button});
    driver.require(driver.shows_pause_menu() && panel_gadget_greyed(button),
                   joined("a grayed-out ", button, " took a press"));
  }
  driver.keep_picture("native-saved-games-paused");
  saves.tell("the data has no save and load dialog; Load Game, SAVEGAME and LOADGAME are grayed out and take no press");
}

}  // namespace

void check_end_panel_load_cancel(Runtime& runtime) {
  DialogDriver driver{runtime, "end panel load check"};
  driver.require(driver.gadget("LoadGame").common.active, "ENDMSN.GUI does not offer Load Game");
  const std::size_t mission = campaign_state(runtime).selected_mission;
  const auto back = [&] {
    return driver.reach_end_panel() && !dialogs::dialog_count() && driver.gadget("LoadGame").common.active &&
           campaign_state(runtime).selected_mission == mission;
  };
  check_load_dialog_leave(driver, {"over ENDMSN.GUI", [&] { driver.click("LoadGame"); }, back});
  driver.tell("CANCEL and Escape return the load dialog to ENDMSN.GUI, with saves and with none");
}

void check_load_save_at(Runtime& runtime, std::span<const MapSize> windows) {
  DialogDriver driver{runtime, "load/save check"};
  if (!offers_saved_games(runtime.assets)) return check_saved_games_unavailable(driver);
  const ScratchUserFolder scratch{runtime, "load-save"};
  check_over_single_player(driver);
  check_over_match(driver);
  for (const MapSize window : windows) check_centred(driver, window);
  driver.start_mission(0);
  driver.win_and_reach_end_panel();
  check_end_panel_load_cancel(runtime);
}

void check_load_save(Runtime& runtime) { check_load_save_at(runtime, usual_windows); }

}  // namespace zq::app
