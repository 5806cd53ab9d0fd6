/*
 * Lays out files as earlier releases left them, lets the program move them into the user folder,
 * and then checks where they went, where new files go, what the notice says and what the settings
 * dialog shows. FolderCheck holds the paths, and its steps build on each other: places() looks for
 * files that moves() left behind, and told_once() expects the counts that moves() had recorded.
 * The first requirement that fails throws and ends the run.
 */
#include "app/checks/user-folder-check.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <stdexcept>

#include "app/checks/synthetic-clicks.h"
#include "app/frontend/frontend-session.h"
#include "app/frontend/preference-host.h"
#include "app/frontend/screen-loading.h"
#include "app/runtime/runtime.h"
#include "app/settings/dialog-actions.h"
#include "app/settings/profile-layers.h"
#include "app/settings/settings-state.h"
#include "app/startup/text-paths.h"
#include "app/user-folder/earlier-files.h"
#include "app/user-folder/player-folder.h"
#include "app/user-folder/player-notices.h"
#include "app/user-folder/user-paths.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using ui::engine_settings::DialogAction;
using ui::engine_settings::PlayerFolder;
using ui::frontend::SavePathUse;

constexpr int frames_of_the_menu = 4;

void require(bool holds, const std::string& otherwise) {
  if (!holds) throw std::runtime_error("user folder check: " + otherwise);
}

void write(const fs::path& file, const char* text) {
  fs::create_directories(file.parent_path());
  std::ofstream{file, std::ios::binary} << text;
}

bool holds(const fs::path& file, const char* text) {
  std::ifstream stream{file, std::ios::binary};
  return stream && std::string{std::istreambuf_iterator<char>{stream}, {}} == text;
}

struct FolderCheck {
  Runtime& runtime;
  const fs::path beside = plain_folder(fs::absolute(runtime.preferences.get()->file)).parent_path();
  // Members are set in the order they are declared: saves is built from own and main from saves,
  // so the order must stay.
  const fs::path own = user_folder(runtime), saves = own / "Saves", main = saves / "default";

  platform::preferences::Map& preferences() const { return runtime.preferences.get()->values; }

  // Runs before the steps to drop what a failed run left, and after them to tidy up. A folder that
  // isn't there is no error. Emptying the preferences also forgets the recorded moves, which a new
  // run must not start with.
  void clear() const {
    std::error_code ignored;
    for (const fs::path& folder : {own, beside / "SAVEGAME", beside / "demos", beside / "mods"}) {
      fs::remove_all(folder, ignored);
    }
    preferences().clear();
    runtime.preferences.get()->changed = true;
    flush_preferences(runtime);
  }

  // --- Files of earlier releases ---

  void write_earlier_files() const {
    write(beside / "SAVEGAME/ALPHA.SAV", "alpha");
    write(beside / "SAVEGAME/BETA.SAV", "beta");
    write(beside / "SAVEGAME/UNITS.LST", "list");
    write(beside / "mods/check-mod/SAVEGAME/GAMMA.SAV", "gamma");
    // Differs from ALPHA.SAV only in case, so the move has to see a clash even where the file
    // system tells the two names apart.
    write(main / "alpha.sav", "kept");
    write(saves / "LOOSE.SAV", "loose");
    // Clashes with the BETA.SAV of SAVEGAME and so shows the order: that one moves first and keeps
    // its name, this one becomes BETA (2).SAV.
    write(saves / "BETA.SAV", "loose beta");
    write(beside / "demos/OLD GAME.bmd", "old game");
    write(beside / "mods/check-mod/demos/MOD GAME.bmd", "mod game");
  }

  void moves() const {
    write_earlier_files();
    // This run has a preferences file of its own, so the start must leave saved games alone; the
    // move is then asked for directly.
    start_user_folder(runtime);
    require(holds(beside / "SAVEGAME/ALPHA.SAV", "alpha") && holds(saves / "LOOSE.SAV", "loose"),
            "a start with --preferences-file moved the saved games beside it or in Saves");
    move_earlier_files(runtime);
    require(holds(main / "alpha.sav", "kept") && holds(main / "ALPHA (2).SAV", "alpha"),
            "the move overwrote a saved game, or did not keep the other beside it");
    require(holds(main / "BETA.SAV", "beta") && holds(main / "UNITS.LST", "list"),
            "BETA.SAV or UNITS.LST did not move");
    require(holds(saves / "check-mod/GAMMA.SAV", "gamma"), "a mod's saved game did not move into its own folder");
    require(!fs::exists(beside / "SAVEGAME"), "the emptied earlier folder stayed");
    require(holds(main / "LOOSE.SAV", "loose") && holds(main / "BETA (2).SAV", "loose beta") && !holds_a_file(saves),
            "the saved games loose in Saves did not all move into Saves/default");
    // The three are ALPHA, BETA and GAMMA, for UNITS.LST moves but isn't counted; the two loose
    // ones are LOOSE and the second BETA. Recordings are in neither count.
    require(recorded_move(preferences(), saves_keys) == MoveCounts{3, 0} &&
                recorded_move(preferences(), loose_saves_keys) == MoveCounts{2, 0},
            "the moves are not recorded");
    require(holds(own / "Recordings/default/OLD GAME.bmd", "old game") &&
                holds(own / "Recordings/check-mod/MOD GAME.bmd", "mod game"),
            "the recordings did not move into Recordings/default and Recordings/check-mod");

    // New files in the old places: with the moves on record they must stay. They also serve
    // places(), which looks for DELTA and EPSILON there.
    write(beside / "SAVEGAME/DELTA.SAV", "delta");
    write(saves / "EPSILON.SAV", "epsilon");
    write(beside / "demos/LATER.bmd", "later");
    move_earlier_files(runtime);
    require(holds(beside / "SAVEGAME/DELTA.SAV", "delta") && holds(saves / "EPSILON.SAV", "epsilon") &&
                holds(beside / "demos/LATER.bmd", "later"),
            "a second start moved the saved games or recordings again");
    std::printf(
        "user folder check: 3 saved games moved into %s and 2 loose in Saves after them, none overwritten, once\n",
        path_to_utf8(main).c_str());
  }

  // --- Where files go ---

  void places() const {
    const auto place = [this](const std::string& name, SavePathUse use) { return game_file_path(runtime, name, use); };
    // Each name must lead to where its file lies: DELTA in the old folder, EPSILON loose in Saves,
    // BETA in Saves/default. The last spells the folder in lower case, which must make no
    // difference.
    require(place("SAVEGAME\\DELTA.SAV", SavePathUse::reading) == beside / "SAVEGAME/DELTA.SAV" &&
                place("SAVEGAME\\EPSILON.SAV", SavePathUse::reading) == saves / "EPSILON.SAV" &&
                place("savegame\\BETA.SAV", SavePathUse::reading) == main / "BETA.SAV",
            "the earlier folders' saved games are not read where they are");
    require(place("SAVEGAME\\DELTA.SAV", SavePathUse::writing) == main / "DELTA.SAV",
            "saved games are not written to Saves/default");
    // x and the first .. cancel out and the second .. climbs out of SAVEGAME, so the answer must
    // be an empty path.
    require(place("SAVEGAME\\x\\..\\..\\outside.SAV", SavePathUse::writing).empty(),
            "a saved game's name that leaves the saved games folder is given a place");
    const std::string pictures = frontend_session(runtime).preferences.image_output_directory;
    require(place(pictures + "\\screenshots\\SHOT0001.pcx", SavePathUse::writing) ==
                    own / "Screenshots/default/SHOT0001.pcx" &&
                place(pictures + "\\MOVIE001\\FRAM0001.pcx", SavePathUse::writing) ==
                    own / "Films/default/MOVIE001/FRAM0001.pcx",
            "screenshots and films do not go in Screenshots/default and Films/default");
    std::puts("user folder check: saved games, screenshots and films have their places in it");
  }

  // --- What the player is told ---

  const std::optional<ui::engine_settings::Notice>& notice() const { return runtime.player_notices.get()->shown; }
  // Asks several times, as the menu would over several frames, so that a notice shown a second
  // time is caught.
  void wait_on_main_menu() const {
    for (int i = 0; i < frames_of_the_menu; ++i) tell_saves_moved(runtime);
  }
  void click_button(std::size_t button) const {
    const auto placed = place_notice(*notice(), engine_settings_fonts(runtime));
    const auto& rect = placed.button_rects.at(button);
    // The notice is centred on a 640 by 480 screen: with a height of 200 its top is at (480 - 200)
    // / 2 = 140, and the button's place counts from there. A notice must be showing when this is
    // called.
    click_check_point(runtime, {(640 - ui::engine_settings::notice_width) / 2 + rect.x + rect.width / 2,
                                (480 - placed.height) / 2 + rect.y + rect.height / 2});
  }

  void told_once() const {
    load(runtime, Screen::main_menu);
    require(engine_settings_fonts(runtime), "the dialog's fonts did not load");
    PlayerNotices& notices = runtime.player_notices.make();
    wait_on_main_menu();
    // Nobody has seen the notice yet, so it must stay due as well as hidden.
    require(!notice() && saves_notice_due_in(preferences()), "a run nobody watches showed the notice");
    notices.for_nobody = true;
    wait_on_main_menu();
    require(notice().has_value(), "the notice did not show over the main menu");
    // Read back from the file rather than from memory, which proves that the record was written
    // out.
    require(!saves_notice_due_in(platform::preferences::load(runtime.preferences.get()->file)),
            "the notice shown was not recorded told");
    // The 5 are the 3 from the old folders plus the 2 loose ones.
    require(notice()->paragraphs.size() == 4 && notice()->paragraphs[0].text == "5 saved games have moved to:" &&
                notice()->paragraphs[1].text == path_to_utf8(main),
            "the notice does not say that 5 saved games moved to Saves/default");

    UserFolderState& folder = *runtime.user_folder.get();
    folder.opened_folders.clear();
    click_button(1);
    require(notice() && folder.opened_folders == std::vector{main},
            "Open folder did not show Saves, or closed the notice");
    // Swaps in an opener that fails. The former one is put back right after the click, before the
    // check that may throw, so the failing one doesn't outlast this step.
    const FolderOpener opener = std::exchange(folder.opener, [](const fs::path&) {
      return FolderOpening{false, "No file manager is there to open it.", ""};
    });
    click_button(1);
    folder.opener = opener;
    require(notice() && notice()->note == "No file manager is there to open it.",
            "the notice does not say why the folder could not be shown");
    press_check_key(runtime, SDLK_RETURN);
    require(!notice(), "Enter did not close the notice");
    release_check_key(runtime, SDLK_RETURN);
    // The notice must use up the key, so that it doesn't also work the menu beneath.
    require(runtime.state.screen == Screen::main_menu, "Enter on the notice left the main menu");
    wait_on_main_menu();
    require(!notice(), "the notice showed again");
    std::puts(
        "user folder check: the notice showed once, showed Saves, said why one could not be shown and closed on Enter");
  }

  // --- The settings dialog ---

  void settings() const {
    open_engine_settings_dialog(runtime, ui::engine_settings::DialogKind::engine);
    auto& dialog = *engine_settings_dialog(runtime);
    require(dialog.player_folder == path_to_utf8(own), "Your files shows another folder");
    auto& opened = runtime.user_folder.get()->opened_folders;
    opened.clear();
    for (const PlayerFolder folder : {PlayerFolder::saves, PlayerFolder::screenshots, PlayerFolder::mods}) {
      // The action itself names no folder, so the dialog must be told which one before each call.
      // False from the call means that the dialog stays open.
      dialog.folder_to_open = folder;
      require(!take_engine_settings_action(runtime, DialogAction::open_folder),
              "a Your files button closed the dialog");
    }
    require(opened == std::vector{saves, own / "Screenshots", own / "Mods"} &&
                std::ranges::all_of(opened, [](auto& path) { return fs::is_directory(path); }),
            "Your files did not show Saves, Screenshots and Mods");
    take_engine_settings_action(runtime, DialogAction::cancel);

    // Title and folder name differ, so a mix-up of the two would show. Plain Folder has no
    // zqmod.yaml and must fall back to its folder name and N/A.
    write(own / "Mods/Check Mod/zqmod.yaml",
          "id: check\nname: Check Mod Title\nversion: \"3.2\"\ndescription: A check's mod.\n");
    fs::create_directories(own / "Mods/Plain Folder");
    list_offered_mods(runtime);
    expect_mod("Check Mod", "Check Mod Title", "3.2", true);
    expect_mod("Plain Folder", "Plain Folder", "N/A", false);
    std::printf("user folder check: Your files showed %s and its folders; the Mods page lists Mods' mods\n",
                path_to_utf8(own).c_str());
  }

  void expect_mod(const char* folder, const char* name, const char* version, bool has_profile) const {
    const auto& offer = engine_settings_state(runtime).mods;
    const auto place = std::ranges::find(offer.folders, path_to_utf8(own / "Mods" / folder));
    require(place != offer.folders.end(), "the Mods page does not offer the Mods folder's mods");
    // folders, names and details run in parallel: the index found in the first serves for all
    // three.
    const auto mod = static_cast<std::size_t>(place - offer.folders.begin());
    require(offer.names[mod] == name && offer.details[mod].version == version &&
                offer.details[mod].has_profile == has_profile,
            "the Mods page does not show what " + std::string{folder} + " is");
  }

  void run() const {
    clear();
    moves();
    places();
    told_once();
    settings();
    clear();
    std::puts("user folder check: passed");
  }
};

}  // namespace

void check_user_folder(Runtime& runtime) {
  const Options& options = runtime.options;
  require(runtime.sdl.window && runtime.sdl.renderer, "needs the SDL presenter");
  // clear() deletes whole folders and empties the preferences, so the run insists on a preferences
  // file named for it and on no user folder set separately.
  require(options.preferences_file && !options.user_folder, "needs --preferences-file, and the folder beside it");
  FolderCheck{runtime}.run();
}

}  // namespace zq::app
