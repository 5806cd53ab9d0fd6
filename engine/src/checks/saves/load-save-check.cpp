// The dialogs that load and save, used as a player does.
#include <optional>

#include "app/files/user-folder/player-folder.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/campaign/mission-start.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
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

constexpr Requirement require{""};

// check_load_save passes these on to check_load_save_at. The second is twice the first in both
// directions, while the third has another ratio of width to height, so centring is tried with
// uneven room around the dialog.
constexpr MapSize usual_windows[] = {{640, 480}, {1280, 960}, {1920, 1080}};

// The list is read anew at each call, so a row number holds only until a save is written or its
// file time is changed. Callers pass a row of zero or more; the upper end is tested here, and a
// list that is too short ends the check.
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
    // Pixels are laid down row by row. The value runs from 16 at the top left to 93 / 3 + 69 / 2 +
    // 16 = 31 + 34 + 16 = 81 at the bottom right, so it fits a byte and is never zero.
    for (i32 x = 0; x < radar.width; ++x) radar.pixels.push_back(static_cast<u8>(x / 3 + y / 2 + 16));
  }
  persist::Bank bank;
  // The file gets this one account and the radar picture, with no match behind them. That is
  // enough to be listed and previewed; the steps below select this game and then cancel, and do
  // not load it.
  persist::bank_open_account(bank, "Summary");
  persist::bank_set_text(bank, "Description", "Radar picture check");
  for (const char* name : {"Map", "Mission"}) persist::bank_set_text(bank, name, "Radar Check");
  // Side has to stay 1, as check_over_single_player compares it with what it reads back from the
  // file.
  const std::pair<const char*, i32> numbers[] = {
      {"Gametype", 2}, {"Players", 2}, {"Side", 1}, {"Difficulty", 1}, {"Game Time", 1950}};
  for (const auto& [name, number] : numbers) persist::bank_set_int(bank, name, number);
  write_saved_radar(bank, radar);
  const auto path = saves_folder(driver.runtime) / "LSRADAR.SAV";
  // Nothing has been saved in the scratch folder yet, so the folder for saves may still have to be
  // made. If it is there already, this does nothing.
  create_directories(path.parent_path());
  driver.require(persist::bank_write_file(bank, path, persist::saved_game_description),
                 "cannot write " + path.string());
  return radar;
}

// `menu` must be a picture taken before the dialog opened, as the frame size and the darkening are
// judged against it. The dialog must be open with no message over it. The answer is the panel's
// area, which the caller only reports.
Area check_over_menu(DialogDriver& driver, const Surface& menu) {
  Runtime& runtime = driver.runtime;
  const Surface loading = driver.keep_picture("native-loadsave-load-frontend", 17);
  const std::string label = "the Single Player load";
  // With a pack of pictures it is a screen of its own, which the pack paints.
  const bool own_screen = runtime.state.screen == Screen::load_game;
  Area panel = own_screen ? Area{} : driver.panel_area();
  if (own_screen) {
    // On a screen of its own, the first entry of the layout gives the panel its size, while its
    // corner comes from the place where the frontend puts it.
    const auto& root = frontend_view(runtime).resources.layout.front().common;
    panel = {panel_origin(runtime).x, panel_origin(runtime).y, root.width, root.height};
  }
  // The menus are laid out on 640 by 480. A panel of 400 by 300 would have to lie at 120, 90; when
  // an odd number of pixels is left over, the division drops the half.
  const MapPoint place{(640 - panel.width) / 2, (480 - panel.height) / 2};
  driver.require(place == MapPoint{panel.x, panel.y},
                 joined(label, " panel is at ", panel.x, ",", panel.y, ", not ", place.x, ",", place.y));
  own_screen ? verify_load_screen(driver, label) : verify_saves_backdrop(driver, label);
  driver.require(same_shape(menu, loading), "the load dialog left the Single Player frame size");
  driver.require(darkened(menu, loading, whole_area(menu), panel), "the load dialog did not darken SINGLE.GUI");
  return panel;
}

// Goes through the dialog twice, first with no save and then with the radar fixture alone, so the
// folder must hold no games at the start. It ends on Single Player, where start_match clicks
// Skirmish, and leaves LSRADAR.SAV behind for sort_saves.
void check_over_single_player(DialogDriver& driver) {
  Runtime& runtime = driver.runtime;
  // Both halves are needed: a dialog that lies over the menu leaves the screen at single_player,
  // and a load screen of its own changes the screen.
  const auto back = [&] { return runtime.state.screen == Screen::single_player && !dialogs::dialog_count(); };
  const LoadDialogPlace place{"over Single Player", [&] { exercise_click(runtime, "LoadGame"); }, back};
  load(runtime, Screen::main_menu);
  exercise_click(runtime, "SINGLE");
  require(runtime.state.screen == Screen::single_player, "load/save check did not reach SINGLE.GUI");
  // Taken before the dialog opens, as check_over_menu needs the menu undarkened.
  const Surface menu = driver.picture();
  place.open();
  // With no save, a message lies over the load dialog, so an open dialog of either kind counts
  // here. The message has to be closed before the panel can be measured.
  require(load_dialog_open(runtime) || dialogs::dialog_count(), "LOAD GAME did not open the load dialog");
  driver.keep_picture("native-loadsave-load-empty", 16);
  close_no_saves_message(driver, "");
  const Area panel = check_over_menu(driver, menu);
  leave_load_dialog(driver, false, {}, "");
  driver.require(back(), "CANCEL at its drawn position did not leave the load dialog");
  driver.tell(joined("load dialog at ", panel.x, ",", panel.y, " over Single Player"));
  // The run without saves has to come before the fixture is written.
  check_load_dialog_leave(driver, place, false);

  const SavedRadar radar = write_radar_fixture(driver);
  // The row is looked up while the dialog is still closed and is clicked once it is open, which
  // relies on the dialog listing the games in the order of listed_games.
  const i32 row = row_of_game(driver, "LSRADAR", "the radar check save is not listed");
  const SavedGame game = listed_game(driver, row);
  place.open();
  driver.require(load_dialog_open(runtime), "LOAD GAME did not list the radar check save");
  click_games_row(driver, row);
  driver.keep_picture("native-loadsave-load-radar", 18);
  check_saved_preview(driver, game, "LOAD GAME over Single Player");
  driver.require(game.radar.pixels == radar.pixels && game.side == 1, "the radar check save reads back changed");
  leave_load_dialog(driver, false, {}, "");
  driver.require(back(), "CANCEL did not leave the second load dialog");
  check_load_dialog_leave(driver, place, true);
}

// --- Over a match ---

struct Paused {
  // What the match and its options panel looked like before a dialog took the panel's place. The
  // checks of the backdrop compare against it, so it is taken afresh for every opening.
  Surface picture;
  Area menu;
};

// The pause menu must be showing, and `button` is SAVEGAME or LOADGAME. The picture and the
// panel's area are taken before the button is pressed; afterwards they would be those of the
// dialog.
Paused open_pause_dialog(DialogDriver& driver, const char* button) {
  Paused paused{driver.picture(), driver.panel_area()};
  driver.activate({button});
  // The string_view makes this compare letters; two plain pointers would be compared by address.
  const bool saves = button == std::string_view{"SAVEGAME"};
  driver.require(saves ? save_dialog_open(driver.runtime) : load_dialog_open(driver.runtime),
                 joined(button, " did not open its dialog"));
  open_panel_rect(driver.runtime);
  return paused;
}

// Compares the size only; the pixels are left to check_paused_backdrop.
void check_match_frame_size(DialogDriver& driver, const Paused& paused, const std::string& label) {
  driver.require(same_shape(paused.picture, presented_frame(driver.runtime)),
                 "the " + label + " dialog left the match frame size");
}

// The picture is taken before anything else, so that it shows the dialog as the caller left it.
// The panel may be laid out anew in here, so a name typed into the save dialog has to be typed
// again afterwards, as save_as does.
Area check_paused_backdrop(DialogDriver& driver, const Paused& paused, const std::string& label) {
  const Surface now = driver.picture();
  const Area panel = driver.panel_area();
  const MapPoint place = driver.centred_place(0);
  driver.require(place == MapPoint{panel.x, panel.y},
                 joined("the ", label, " panel is at ", panel.x, ",", panel.y, ", not ", place.x, ",", place.y));
  verify_saves_backdrop(driver, "the " + label);
  // Three places may differ from the earlier picture: the dialog, the options panel it replaced
  // and the settings button. The options panel is then judged by itself, as it has to have become
  // darker.
  driver.require(!changed_outside(paused.picture, now, {panel, paused.menu, driver.settings_button()}),
                 "the " + label + " dialog changed the match outside its panels");
  driver.require(darkened(paused.picture, now, paused.menu, panel),
                 "the " + label + " dialog did not darken the options panel");
  return panel;
}

// Starts from Single Player and ends with the match paused and its menu shown, which is the state
// open_pause_dialog needs.
void start_match(DialogDriver& driver) {
  Runtime& runtime = driver.runtime;
  exercise_click(runtime, "Skirmish");
  // The count is set directly in the session, and the map is then asked whether it has room for
  // two before Start is clicked.
  frontend_session(runtime).state.player_count = 2;
  require(map_player_capacity(runtime, 2) >= 2, "load/save check map lacks two start positions");
  exercise_click(runtime, "Start");
  require(runtime.state.screen == Screen::match && runtime.match, "load/save check Start did not enter a match");
  show_match_pause_menu(runtime);
}

void type_name(DialogDriver& driver, const char* name) {
  // The field may already hold a name. Clearing it this way is enough for up to 32 letters, and
  // relies on further presses doing nothing once the field is empty.
  for (i32 i = 0; i < 32; ++i) driver.tap(SDLK_BACKSPACE);
  type_check_text(driver.runtime, name);
}

// A save is noticed by the number of listed games. That works because no file is called LSPRESS
// yet: writing it would add a game, whereas writing over an old one would leave the number as it
// was.
void check_without_saving(DialogDriver& driver) {
  const std::size_t games = listed_games(driver.runtime).size();
  const auto unwritten = [&] { return listed_games(driver.runtime).size() == games; };
  const auto still_open = [&] { return save_dialog_open(driver.runtime) && unwritten(); };
  open_pause_dialog(driver, "SAVEGAME");
  type_name(driver, "LSPRESS");
  driver.activate({"GAMENAME"});
  driver.require(still_open(), "a click on the save dialog's name field saved or closed it");
  // LOAD is the button that saves in this dialog, as save_as shows, so letting go of it elsewhere
  // must write nothing.
  for (const char* button : {"LOAD", "CANCEL", "DELETE"}) {
    check_press_released_away(driver, "in the save dialog over the match", button, still_open);
  }
  driver.activate({"CANCEL"});
  driver.require(driver.shows_pause_menu(), "CANCEL at its drawn position did not close the save dialog");
  driver.require(unwritten(), "CANCEL wrote a save");
}

// Answers where the dialog was.
Area save_as(DialogDriver& driver, const std::string& name, bool by_key) {
  // Starts from the pause menu and comes back to it, so calls can follow one another. The first
  // saves with Return and the second with the button, and each then reads its file back from the
  // list.
  const Paused paused = open_pause_dialog(driver, "SAVEGAME");
  type_name(driver, name.c_str());
  check_match_frame_size(driver, paused, "save");
  if (by_key) driver.keep_picture("native-loadsave-save-match", 19);
  const Area panel = check_paused_backdrop(driver, paused, "save");
  type_name(driver, name.c_str());  // again, as the panel was laid out anew to compare it
  // Read before saving, so that the file is compared with what the match showed at that moment.
  // Without the test for an empty picture, a file that holds none would match as well.
  const SavedRadar radar = saved_radar(driver.runtime);
  driver.require(!radar.pixels.empty(), "the match has no radar image to save");
  by_key ? driver.tap(SDLK_RETURN) : driver.activate({"LOAD"});
  driver.require(driver.shows_pause_menu(),
                 joined(by_key ? "Return" : "OK", " did not save and close the save dialog"));
  const std::string file = "SAVEGAME\\" + name + ".SAV";
  const SavedGame game = listed_game(driver, row_of_game(driver, name, "cannot read " + file));
  // Equal pixels also mean an equal number of them, so the height follows from the width: 6580
  // pixels in rows of 94 can only make 70 rows.
  driver.require(game.radar.width == radar.width && game.radar.pixels == radar.pixels,
                 file + " does not hold the radar image the match shows");
  const World& world = driver.world();
  const PlayerSetupInfo* setup = sim::scenario::setup_of(world, world.players[world.local_player]);
  // A player may have no setup, so the pointer is tested before its side is read.
  driver.require(setup && game.side == setup->side, file + " does not hold the local player's side");
  return panel;
}

// Lists the radar fixture as the second game, as its picture is unlike the others. The times at which the files were
// written may be too coarse to tell them apart.
void sort_saves(DialogDriver& driver) {
  // All three files must exist, or last_write_time throws. If LSCHECK2 was written at 12:10,
  // LSRADAR becomes 12:09 and LSCHECK1 12:08, which puts them in rows 0, 1 and 2 with the newest
  // first.
  const auto folder = saves_folder(driver.runtime);
  const auto newest = last_write_time(folder / "LSCHECK2.SAV");
  last_write_time(folder / "LSRADAR.SAV", newest - std::chrono::minutes{1});
  last_write_time(folder / "LSCHECK1.SAV", newest - std::chrono::minutes{2});
}

// No row is clicked, so this holds the dialog to showing the first game by itself as it opens.
// After sort_saves that is LSCHECK2.
void check_save_preview(DialogDriver& driver) {
  const Paused paused = open_pause_dialog(driver, "SAVEGAME");
  check_match_frame_size(driver, paused, "save");
  driver.keep_picture("native-loadsave-save-preview", 20);
  check_saved_preview(driver, listed_game(driver, 0), "the save dialog");
  driver.activate({"CANCEL"});
  driver.require(driver.shows_pause_menu(), "CANCEL did not close the save dialog");
}

// Must follow sort_saves, which puts the radar fixture in row 1. `save` is only used in the
// closing report.
void check_load_preview(DialogDriver& driver, const Area& save) {
  constexpr i32 row = 1;
  const Paused paused = open_pause_dialog(driver, "LOADGAME");
  check_match_frame_size(driver, paused, "match load");
  // Taken with the dialog open but no row clicked yet, when the first row is still the lit one.
  const Surface before = driver.picture();
  click_games_row(driver, row);
  check_match_frame_size(driver, paused, "match load");
  const Surface after = driver.keep_picture("native-loadsave-load-match", 21);
  const Area first = games_row(driver, 0), chosen = games_row(driver, row);
  // Both rows are compared, as the light has to move: the chosen row gets brighter and the first
  // gets darker. A dialog that lit both, or brightened as a whole, would fail.
  driver.require(
      brightness(after, chosen) > brightness(before, chosen) && brightness(after, first) < brightness(before, first),
      "a click on the second GAMES row did not light it");
  verify_lit_row(driver, before, after, chosen);
  check_saved_preview(driver, listed_game(driver, row), "the load dialog over the match");
  const Area load = check_paused_backdrop(driver, paused, "match load");
  driver.activate({"CANCEL"});
  driver.require(driver.shows_pause_menu(), "CANCEL did not return to the paused match");
  driver.tell(joined("save dialog at ", save.x, ",", save.y, ", load dialog at ", load.x, ",", load.y, " on the ",
                     after.width, "x", after.height, " match frame"));
}

// The order matters: both saves must be written before sort_saves sets their times, and the
// previews rely on the rows it makes. The last step really loads a game, so the function ends in a
// running match and not in the pause menu.
void check_over_match(DialogDriver& driver) {
  Runtime& runtime = driver.runtime;
  start_match(driver);
  check_without_saving(driver);
  const Area save = save_as(driver, "LSCHECK1", true);
  save_as(driver, "LSCHECK2", false);
  sort_saves(driver);
  check_save_preview(driver);
  check_load_preview(driver, save);
  open_pause_dialog(driver, "LOADGAME");
  driver.tap(SDLK_ESCAPE);
  driver.require(driver.shows_pause_menu(), "Escape did not return the load dialog to the in-game menu");
  // The games have to be listed again after the pass without saves, as LSCHECK2 is looked up next.
  for (const bool saves : {true, false}) {
    check_load_dialog_leave(
        driver,
        {"over the in-game menu", [&] { driver.activate({"LOADGAME"}); }, [&] { return driver.shows_pause_menu(); }},
        saves);
  }
  const i32 row = row_of_game(driver, "LSCHECK2", "the save written by OK is not listed");
  open_pause_dialog(driver, "LOADGAME");
  click_games_row(driver, row);
  driver.tap(SDLK_RETURN);
  const std::string& report = runtime.state.status_text;
  // The screen was a match before the load too, so it proves little by itself. The status text
  // tells that the chosen file was the one loaded.
  driver.require(runtime.state.screen == Screen::match && report.starts_with("Loaded LSCHECK2."),
                 "Return did not start the selected save (" + report + ")");
}

// Each window gets a skirmish of its own. Both dialogs are then opened from the same pause menu,
// which Escape has to bring back before the next one can open.
void check_centred(DialogDriver& driver, MapSize window) {
  const std::string size = driver.label(window);
  driver.start_skirmish(window, "could not size the match to ");
  show_match_pause_menu(driver.runtime);
  MapPoint place;
  for (const auto& [button, name] : {std::pair{"SAVEGAME", "save"}, std::pair{"LOADGAME", "load"}}) {
    const std::string label = joined(name, " dialog on ", size);
    const Paused paused = open_pause_dialog(driver, button);
    check_match_frame_size(driver, paused, label);
    const Area panel = driver.panel_area();
    place = driver.centred_place(0);
    driver.require(place == MapPoint{panel.x, panel.y},
                   joined("the ", label, " is at ", panel.x, ",", panel.y, ", not centred at ", place.x, ",", place.y));
    check_paused_backdrop(driver, paused, label);
    driver.tap(SDLK_ESCAPE);
    driver.require(driver.shows_pause_menu(), "Escape did not close the " + label);
  }
  driver.tell(joined("both dialogs centred at ", place.x, ",", place.y, " on the ", size, " window"));
}

// --- After a mission ---

// A game without the panel offers none of this. What fails is told as for its other menus.
void check_saved_games_unavailable(const DialogDriver& saves) {
  // The driver passed in only reports the success at the end; everything before it goes through
  // the second driver.
  Runtime& runtime = saves.runtime;
  DialogDriver driver{runtime, "navigation check without maps"};
  exercise_click(runtime, "SINGLE");
  driver.require_screen(Screen::single_player, "SINGLE did not open SINGLE.GUI");
  driver.require(widget(runtime, "LoadGame"), "SINGLE.GUI has no Load Game");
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
    // The menu must still be showing and the button must still be grey, so a press that opened a
    // dialog or woke the button would be told.
    driver.require(driver.shows_pause_menu() && panel_gadget_greyed(button),
                   joined("a grayed-out ", button, " took a press"));
  }
  driver.keep_picture("native-saved-games-paused");
  saves.tell("the data has no save and load dialog; Load Game, SAVEGAME and LOADGAME are grayed out and take no press");
}

}  // namespace

// The caller brings the game to the end of a mission first. Four passes follow, by CANCEL and by
// Escape, with saves and without. Nothing is saved here, so the first two need a game that is
// already listed.
void check_end_panel_load_cancel(Runtime& runtime) {
  DialogDriver driver{runtime, "end panel load check"};
  const auto on_panel = [&] {
    const auto* button = widget(runtime, "LoadGame");
    return runtime.state.screen == Screen::campaign_end && !dialogs::dialog_count() && button && button->common.active;
  };
  driver.require(runtime.state.screen == Screen::campaign_end && runtime.endgame.make().match,
                 "the check does not start on ENDMSN.GUI with a finished game");
  driver.require(on_panel(), "ENDMSN.GUI does not offer Load Game");
  // Kept to show after each pass that a cancelled load leaves the chosen mission alone.
  const std::size_t mission = campaign_state(runtime).selected_mission;
  for (const bool saves : {true, false}) {
    // The empty folder is made only for the passes without saves and lasts for both ways of
    // leaving. Being local to the outer loop, it also goes when a check throws.
    std::optional<ScratchUserFolder> empty;
    if (!saves) empty.emplace(runtime, "no-saves");
    const std::string suffix = saves ? " with saves" : " with no save";
    for (const bool by_key : {false, true}) {
      const std::string way = by_key ? "Escape" : "CANCEL";
      driver.require(driver.reach_end_panel(), "ENDMSN.GUI did not show its panel" + suffix);
      driver.click("LoadGame");
      driver.require(load_dialog_open(runtime) || dialogs::dialog_count(),
                     "Load Game did not open the load dialog" + suffix);
      if (!saves) close_no_saves_message(driver, "");
      driver.require(load_dialog_open(runtime), "a message opened over the load dialog" + suffix);
      leave_load_dialog(driver, by_key, {"CANCEL"}, " over ENDMSN.GUI" + suffix);
      driver.require(driver.reach_end_panel(), way + " did not return the load dialog to ENDMSN.GUI's panel" + suffix);
      driver.require(on_panel(), way + " did not return the load dialog to ENDMSN.GUI" + suffix);
      driver.require(campaign_state(runtime).selected_mission == mission,
                     way + " changed the mission ENDMSN.GUI had chosen" + suffix);
    }
  }
  driver.tell("CANCEL and Escape return the load dialog to ENDMSN.GUI, with saves and with none");
}

// The scratch folder must outlive all the checks below, as they hand saves on to each other: the
// first needs it empty, and the match check uses the fixture the first one wrote. With no windows
// given, only the centring is skipped.
void check_load_save_at(Runtime& runtime, std::span<const MapSize> windows) {
  DialogDriver driver{runtime, "load/save check"};
  if (!offers_saved_games(runtime.assets)) return check_saved_games_unavailable(driver);
  const ScratchUserFolder scratch{runtime, "load-save"};
  check_over_single_player(driver);
  check_over_match(driver);
  for (const MapSize window : windows) check_centred(driver, window);
}

void check_load_save(Runtime& runtime) { check_load_save_at(runtime, usual_windows); }

}  // namespace zq::app
