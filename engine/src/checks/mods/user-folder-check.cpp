/*
 * Runs the player's own folder through its whole life in one run: old files move in, new ones land
 * there, the player is told once, and the settings dialog shows it. The steps build on each other
 * through files and preferences, so their order is fixed. The files that the second move leaves
 * behind are what the reading test looks for, and the counts of the first move give the number in
 * the notice. All folders concerned are emptied before and after.
 */
#include "checks/mods/user-folder-check.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iterator>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/output/captures/captures.h"
#include "app/drawing/output/captures/named-screenshots.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/files/game-folder/mods/mod-choice.h"
#include "app/files/user-folder/earlier-files.h"
#include "app/files/user-folder/player-folder.h"
#include "app/files/user-folder/user-paths.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/notices/player-notices.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/profile-layers.h"
#include "app/screens/settings/settings-state.h"
#include "checks/front-end/screen-driver.h"
#include "checks/mods/notice-clicks.h"
#include "checks/reports.h"
#include "checks/synthetic-clicks.h"
#include "data/mods/mod-profile.h"
#include "ui/engine-settings/dialog/dialog-input.h"
#include "ui/engine-settings/notices/draw-notices.h"
#include "ui/frontend-renderer/placement-drawing.h"
#include "ui/frontend/named-files.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using ui::engine_settings::DialogAction;
using ui::engine_settings::PlayerFolder;
using ui::frontend::SavePathUse;

constexpr Requirement require{"user folder check: "};

// The stream is a temporary, so the file is closed and complete when this returns. A failed write
// is noticed by the tests that look for the file later.
void write(const fs::path& file, const char* text) {
  fs::create_directories(file.parent_path());
  std::ofstream{file, std::ios::binary} << text;
}

// Compares the whole content, so it tells which of several files of one name ended up in a place.
// A file that can't be opened counts as not held.
bool holds(const fs::path& file, const char* text) {
  std::ifstream stream{file, std::ios::binary};
  return stream && std::string{std::istreambuf_iterator<char>{stream}, {}} == text;
}

struct FolderCheck {
  Runtime& runtime;
  const fs::path beside = plain_folder(fs::absolute(runtime.preferences.get()->file)).parent_path();
  // Each path is built from the one before it, so the order of these members matters.
  const fs::path own = user_folder(runtime), saves = own / "Saves", main = saves / "default";

  platform::preferences::Map& preferences() const { return runtime.preferences.get()->values; }

  void clear() const {
    std::error_code ignored;
    // Everything in these folders is deleted, which is why run() tests where the player's folder
    // is before it calls this. The error code lets folders that do not exist pass.
    for (const fs::path& folder : {own, beside / "SAVEGAME", beside / "demos", beside / "mods"}) {
      fs::remove_all(folder, ignored);
    }
    // Records of earlier moves go as well; with them kept, the moves below would count as done and
    // nothing would move.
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
    // Differs from ALPHA.SAV in case alone. The move has to see a clash here even where the file
    // system would not, and must keep both.
    write(main / "alpha.sav", "kept");
    write(saves / "LOOSE.SAV", "loose");
    // Clashes with the BETA.SAV from SAVEGAME, which moves first, so this one has to become "BETA
    // (2).SAV".
    write(saves / "BETA.SAV", "loose beta");
    write(beside / "demos/OLD GAME.bmd", "old game");
    write(beside / "mods/check-mod/demos/MOD GAME.bmd", "mod game");
  }

  bool reads_from_earlier_folders() const {
    // The order counts: Saves itself is searched before the old folder beside the preferences.
    return save_roots(runtime).extra == std::vector{saves, beside / "SAVEGAME"};
  }
  // Read from the file each time, so it proves that a record was written, where preferences()
  // shows only what is in memory.
  platform::preferences::Map stored() const { return platform::preferences::load(runtime.preferences.get()->file); }

  void first_start() const {
    require(saves_folder(own, "") == main, "3.1c's saved games do not go in Saves/default");
    write_earlier_files();
    // With a preferences file given on the command line, the start must leave old files alone and
    // record nothing, so that the move can be called by hand afterwards.
    start_user_folder(runtime);
    const auto recorded = [this](const MoveKeys& keys) { return preferences().contains(keys.counts); };
    require(holds(beside / "SAVEGAME/ALPHA.SAV", "alpha") && holds(saves / "LOOSE.SAV", "loose") &&
                holds(beside / "demos/OLD GAME.bmd", "old game") && !recorded(saves_keys) &&
                !recorded(loose_saves_keys) && !recorded(recordings_keys) && reads_from_earlier_folders(),
            "a start with --preferences-file moved the saved games or recordings beside it or in Saves");
  }

  void moves() const {
    // Called directly, since the start above does not do it in this mode.
    move_earlier_files(runtime);
    require(holds(main / "alpha.sav", "kept"), "the move overwrote a saved game");
    require(holds(main / "ALPHA (2).SAV", "alpha"), "ALPHA.SAV was not kept beside it");
    require(holds(main / "BETA.SAV", "beta"), "BETA.SAV did not move");
    require(holds(main / "UNITS.LST", "list"), "the restriction list did not move");
    require(holds(saves / "check-mod/GAMMA.SAV", "gamma"), "a mod's saved game did not move into its own folder");
    require(!fs::exists(beside / "SAVEGAME") && !fs::exists(beside / "mods/check-mod/SAVEGAME"),
            "the emptied earlier folders stayed");
    require(holds(main / "LOOSE.SAV", "loose"), "a saved game loose in Saves did not move");
    // Saves/default holds files by now, so this test is about files directly in Saves and not in
    // the folders below it.
    require(holds(main / "BETA (2).SAV", "loose beta") && !holds_a_file(saves),
            "the saved games loose in Saves did not all move into Saves/default");
    // ALPHA, BETA and GAMMA make 3. UNITS.LST moves along with them but is no saved game and is
    // not counted.
    require(recorded_move(preferences(), saves_keys) == MoveCounts{3, 0}, "the move is not recorded");
    // LOOSE and the second BETA make 2, kept under keys of their own because that move has its own
    // record and notice.
    require(recorded_move(preferences(), loose_saves_keys) == MoveCounts{2, 0},
            "the move of the saved games loose in Saves is not recorded");
    const MovesTold due = moves_to_tell(preferences());
    require(saves_notice_due_in(preferences()) && due.saves && due.loose_saves, "the moves' notices are not due");
    require(stored().contains(saves_keys.counts) && stored().contains(loose_saves_keys.counts),
            "the moves' records were not written");
    require(holds(own / "Recordings/default/OLD GAME.bmd", "old game") &&
                holds(own / "Recordings/check-mod/MOD GAME.bmd", "mod game") && !fs::exists(beside / "demos"),
            "the recordings did not move into Recordings/default and Recordings/check-mod");
    // The value_or turns a record that is absent into a count of 0, so it fails the test instead
    // of throwing. OLD GAME and MOD GAME make 2.
    require(recorded_move(stored(), recordings_keys).value_or(MoveCounts{}).moved == 2,
            "the move of the recordings is not recorded");

    // The records now exist, so a second call must move nothing. DELTA and EPSILON stay where they
    // are for places(), which reads them from there.
    write(beside / "SAVEGAME/DELTA.SAV", "delta");
    write(saves / "EPSILON.SAV", "epsilon");
    write(beside / "demos/LATER.bmd", "later");
    move_earlier_files(runtime);
    require(holds(beside / "SAVEGAME/DELTA.SAV", "delta") && holds(saves / "EPSILON.SAV", "epsilon") &&
                holds(beside / "demos/LATER.bmd", "later"),
            "a second start moved the saved games or recordings again");
  }

  // --- Where files go ---

  const std::string& pictures() const { return frontend_session(runtime).preferences.image_output_directory; }
  // Writing is the default and leads to the played game's own folder. Reading may lead to an
  // earlier folder if the file is there.
  fs::path place(const std::string& name, SavePathUse use = SavePathUse::writing) const {
    return game_file_path(runtime, name, use);
  }

  void places() const {
    require(save_roots(runtime).saves == main, "the saved games are not written to Saves/default");
    // DELTA lies only in the old folder, so it is read from there, yet writing the same name goes
    // to Saves/default. The lower-case "savegame" shows that the prefix is matched without regard
    // to case.
    require(reads_from_earlier_folders() &&
                place("SAVEGAME\\DELTA.SAV", SavePathUse::reading) == beside / "SAVEGAME/DELTA.SAV" &&
                place("SAVEGAME\\EPSILON.SAV", SavePathUse::reading) == saves / "EPSILON.SAV" &&
                place("savegame\\BETA.SAV", SavePathUse::reading) == main / "BETA.SAV" &&
                place("SAVEGAME\\DELTA.SAV") == main / "DELTA.SAV",
            "the earlier folders' saved games are not read where they are, or written to Saves/default");
    require(pictures() == path_to_utf8(own), "the Image Output Directory is not the player's own folder");
    // Names arrive in the game's form, below the Image Output Directory and with backslashes.
    // Screenshots and films are then sorted into their folders, and a search pattern such as
    // MOVIE* is led the same way as a real name.
    require(place(pictures() + "\\screenshots\\SHOT0001.pcx") == own / "Screenshots/default/SHOT0001.pcx" &&
                place(pictures() + "\\MOVIE001\\FRAM0001.pcx") == own / "Films/default/MOVIE001/FRAM0001.pcx" &&
                place(pictures() + "\\MOVIE*") == own / "Films/default/MOVIE*",
            "screenshots and films do not go in Screenshots/default and Films/default");
    std::printf(
        "user folder check: 3 saved games moved into %s and 2 loose in Saves after them, none overwritten, once; 2 "
        "recordings moved into Recordings/default and Recordings/check-mod, once; screenshots and films go in "
        "Screenshots/default and Films/default\n",
        path_to_utf8(main).c_str());
  }

  bool listed(const char* file) const {
    // Compares the exact file name over all roots that saves are read from, not just the one they
    // are written to.
    return std::ranges::any_of(ui::frontend::list_named_files(save_roots(runtime), "SAV"),
                               [file](const auto& found) { return found.path.filename() == file; });
  }

  // The label is the folder that the played game or mod gets below Saves, Screenshots and Films.
  // The caller has to set the mod before the call.
  void expect_landing(const std::string& label, const char* file) const {
    const fs::path saved = place(std::string{"SAVEGAME\\"} + file);
    write(saved, "check");
    capture_named_screenshot(runtime);
    // The capture picks its own file name and leaves it in the status text, which is where the
    // check learns it.
    const fs::path screenshot = path_from_utf8(runtime.state.status_text);
    // Made by hand before the capture begins, as the frames go into this folder.
    fs::create_directories(place(pictures() + "\\MOVIE001"));
    begin_film_capture(runtime, pictures() + "\\MOVIE001");
    require(saved == saves / label / file && listed(file),
            "a save does not land in Saves/" + label + ", or is not listed there");
    require(fs::is_regular_file(own / "Screenshots" / label / screenshot) &&
                holds_a_file(own / "Films" / label / "MOVIE001"),
            "a screenshot or a film does not land in Screenshots/" + label + " and Films/" + label);
  }

  void landings() const {
    expect_landing("default", "CHECK.SAV");
    // From SAVEGAME, x goes one down and the two steps back go two up, which ends beside the
    // folder. An empty path is the refusal.
    require(place("SAVEGAME\\x\\..\\..\\outside.SAV").empty(),
            "a saved game's name that leaves the saved games folder is given a place");
    auto made_up = std::make_shared<data::mod_profile::ModProfile>();
    made_up->id = "made-up-mod";
    // The profile in play is kept and put back below. Each change is followed by
    // load_profile_layers, so that the layers belong to the profile that is set.
    const auto played = std::exchange(runtime.options.mod_profile, made_up);
    load_profile_layers(runtime);
    expect_landing("made-up-mod", "MADEUP.SAV");
    // Asked while the mod is still set, but tested after the game is back, so that one message
    // covers both directions.
    const bool mod_sees_game = listed("CHECK.SAV");
    runtime.options.mod_profile = played;
    load_profile_layers(runtime);
    require(!mod_sees_game && !listed("MADEUP.SAV"),
            "a made-up mod and the game without a mod share their saved games");
    std::puts(
        "user folder check: a save, a screenshot and a film land in Saves, Screenshots and Films/default without a mod "
        "and in their made-up-mod folders with one");
  }

  // --- What the player is told ---

  const std::optional<ui::engine_settings::Notice>& notice() const { return runtime.player_notices.get()->shown; }
  void wait_on_main_menu() const {
    // Gives the menu's telling a few frames' worth of calls without drawing, enough for the notice
    // to come up or to prove that it doesn't.
    for (int i = 0; i < frames_of_the_menu; ++i) tell_saves_moved(runtime);
  }
  void click_button(i32 button) const { click_check_point(runtime, notice_button_point(runtime, button, require)); }

  // With the sparks of the menu where they were, so that frames can be compared.
  present::world_renderer::Surface still_frame() const {
    const auto sparks = frontend_view(runtime).sparks;
    auto frame = frame_without_cursor(runtime);
    frontend_view(runtime).sparks = sparks;
    return frame;
  }
  void keep_snapshot(const char* step) const {
    if (!runtime.options.snapshot.empty()) write_ppm(step_snapshot(runtime.options.snapshot, step), still_frame());
  }

  void expect_drawn_over(present::world_renderer::Surface menu) const {
    // Works on its own copy of the menu and draws there what the screen ought to show. The
    // darkening goes first, so that the notice itself keeps its full brightness.
    const MapPoint corner = notice_corner(runtime);
    ui::frontend_renderer::blend_source_rect(menu, {}, {0, 0, 640, 480}, {5, 6, 4}, 159);
    ui::engine_settings::draw_notice({menu, {corner.x, corner.y, 1, {}}, *engine_settings_fonts(runtime)}, *notice(),
                                     engine_settings_icon(runtime));
    keep_snapshot("notice");
    // Pixels must match exactly. That works because the clock is held, the pointer is parked and
    // the sparks are put back after each still frame.
    require(still_frame().pixels == menu.pixels, "the notice is not drawn centred over the darkened main menu");
  }

  void told_once() const {
    load(runtime, Screen::main_menu);
    require(runtime.state.screen == Screen::main_menu, "the main menu did not open");
    require(engine_settings_fonts(runtime), "the dialog's fonts did not load");
    // Moved away before the menu's picture is taken, so that both frames to be compared have the
    // pointer in the same place.
    send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, {4, 240});
    const auto menu = still_frame();
    PlayerNotices& notices = runtime.player_notices.make();
    wait_on_main_menu();
    // A notice that nobody could see must stay due and may not be used up.
    require(!notice() && saves_notice_due_in(preferences()), "a run nobody watches showed the notice");
    notices.for_nobody = true;
    wait_on_main_menu();
    require(notice().has_value(), "the notice did not show over the main menu");
    // One notice covers both moves, so both records have to say "told", and in the file too, or
    // the next start would tell it again.
    require(!saves_notice_due_in(preferences()) && stored()[saves_keys.notice] == "told" &&
                stored()[loose_saves_keys.notice] == "told",
            "the notice shown was not recorded told");
    // The 3 saves from the old folders and the 2 loose ones are added up to 5. The number of
    // paragraphs is tested before any of them is indexed.
    require(notice()->title == "SAVED GAMES MOVED" && notice()->paragraphs.size() == 4 &&
                notice()->paragraphs[0].text == "5 saved games have moved to:" &&
                notice()->paragraphs[1].text == path_to_utf8(main) && notice()->paragraphs[1].path,
            "the notice does not say that 5 saved games moved to Saves/default");
    expect_drawn_over(menu);
    const MapPoint corner = notice_corner(runtime);

    UserFolderState& folder = *runtime.user_folder.get();
    // Emptied so that the list afterwards holds this click's folder and no other.
    folder.opened_folders.clear();
    click_button(1);
    require(notice() && folder.opened_folders == std::vector{main},
            "Open folder did not show Saves, or closed the notice");
    // An opener that fails is put in place for one click, to see that its reason reaches the
    // notice. The real one is back before the result is tested.
    const FolderOpener opener = std::exchange(folder.opener, [](const fs::path&) {
      return FolderOpening{false, "No file manager is there to open it.", ""};
    });
    click_button(1);
    folder.opener = opener;
    require(notice() && notice()->note == "No file manager is there to open it.",
            "the notice does not say why the folder could not be shown");
    require(goes_on_after(runtime, check_key_event(runtime, SDLK_RETURN)), "Enter on the notice ended the run");
    require(!notice(), "Enter did not close the notice");
    // The release is sent after the notice has gone, so the menu beneath could take it as its own;
    // the screen is tested after that.
    require(goes_on_after(runtime, check_key_event(runtime, SDLK_RETURN, false)), "Enter's release ended the run");
    require(runtime.state.screen == Screen::main_menu, "Enter on the notice left the main menu");
    wait_on_main_menu();
    require(!notice() && notices.times_shown == 1, "the notice showed again");
    std::printf(
        "user folder check: the notice showed once over the main menu at %d,%d, showed Saves, said why one could not "
        "be "
        "shown and closed on Enter\n",
        corner.x, corner.y);
  }

  // --- The settings dialog ---

  void settings() const {
    open_engine_settings_dialog(runtime, ui::engine_settings::DialogKind::engine);
    require(engine_settings_dialog(runtime), "the settings dialog did not open");
    auto& dialog = *engine_settings_dialog(runtime);
    require(dialog.player_folder == path_to_utf8(own), "Your files shows another folder");
    show_page(dialog, ui::engine_settings::Page::common_tweaks);
    keep_snapshot("your-files");
    auto& opened = runtime.user_folder.get()->opened_folders;
    opened.clear();
    for (const PlayerFolder folder : {PlayerFolder::saves, PlayerFolder::screenshots, PlayerFolder::mods}) {
      // The action itself does not say which folder is meant, so this field has to be set before
      // each call. A false result means that the dialog stays open.
      dialog.folder_to_open = folder;
      require(!take_engine_settings_action(runtime, DialogAction::open_folder),
              "a Your files button closed the dialog");
    }
    // The dialog shows Saves itself, while the notice above showed Saves/default, where the files
    // had gone.
    require(opened == std::vector{saves, own / "Screenshots", own / "Mods"},
            "Your files did not show Saves, Screenshots and Mods");
    // Showing a folder must also make it, since nothing in this check has written to Mods up to
    // here.
    require(std::ranges::all_of(opened, [](auto& path) { return fs::is_directory(path); }),
            "Your files did not make the folders it showed");
    take_engine_settings_action(runtime, DialogAction::cancel);

    write(own / "Mods/Check Mod/zqmod.yaml",
          "id: check\nname: Check Mod Title\nversion: \"3.2\"\ndescription: A check's mod.\n");
    // The second folder has no profile, so its name has to stand in for the title and the version
    // reads N/A.
    fs::create_directories(own / "Mods/Plain Folder");
    require(list_mods_in(own / "Mods") == std::vector{own / "Mods/Check Mod", own / "Mods/Plain Folder"},
            "the Mods folder's mods are not listed");
    // The list is read again because both folders were made after the dialog was last open.
    list_offered_mods(runtime);
    require(offers_mod("Check Mod", "Check Mod Title", "3.2", "A check's mod.", true),
            "the Mods page does not show the zqmod.yaml's name, version and description");
    require(offers_mod("Plain Folder", "Plain Folder", "N/A", "No zqmod.yaml present", false),
            "the Mods page does not show a folder without an zqmod.yaml by its name");
    std::printf(
        "user folder check: Your files showed %s and its Saves, Screenshots and Mods; the Mods page lists Mods' mods\n",
        path_to_utf8(own).c_str());
  }

  bool offers_mod(const char* folder, const char* name, const char* version, const char* description,
                  bool has_profile) const {
    const auto& offer = engine_settings_state(runtime).mods;
    const auto found = std::ranges::find(offer.folders, path_to_utf8(own / "Mods" / folder));
    // Stops here when the folder is not offered at all, which also keeps the index below in range.
    require(found != offer.folders.end(), "the Mods page does not offer the Mods folder's mods");
    // Folders, names and details run in parallel, so the position in one is the index in the
    // others.
    const auto mod = static_cast<std::size_t>(found - offer.folders.begin());
    const auto& details = offer.details[mod];
    return offer.names[mod] == name && details.version == version && details.description == description &&
           details.has_profile == has_profile;
  }

  void run() const {
    // Must come first, since clear() deletes the folder with all that is in it.
    require(own == beside / "Zaqmire", "the player's folder is not \"Zaqmire\" beside the preferences file");
    clear();
    first_start();
    moves();
    places();
    // Held from here on so that frames of the menu can be compared, and given back its old value
    // at the end.
    const auto clock = std::exchange(frontend_view(runtime).held_clock, 1000);
    told_once();
    landings();
    settings();
    frontend_view(runtime).held_clock = clock;
    clear();
    std::puts("user folder check: passed");
  }
};

}  // namespace

void check_user_folder(Runtime& runtime) {
  const Options& options = runtime.options;
  require(runtime.sdl.window && runtime.sdl.renderer, "needs the SDL presenter");
  // With a folder named by an option the player's files would lie elsewhere, and the tests of what
  // lies beside the preferences file would not apply. The file also ensures that there is a store
  // to read its path from.
  require(options.preferences_file && !options.user_folder, "needs --preferences-file, and the folder beside it");
  FolderCheck{runtime}.run();
}

}  // namespace zq::app
