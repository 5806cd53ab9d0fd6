/*
 * Takes the installer through five runs of the program, picked by the start pass. The first
 * installs, updates, rolls back and then plays an example mod; the later ones change that mod
 * while it is being played and look at the result after the restart. A step offers a package or
 * clicks in the options, reads the prompt by its words and then looks at the folders on disk. The
 * runs share those folders and the stored mod setting, so each relies on what the one before left
 * and they work only in order.
 */
#include "checks/mods/mod-install-check.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <fstream>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/files/mod-packages/installed-mod.h"
#include "app/files/mod-packages/pending-change.h"
#include "app/files/user-folder/player-folder.h"
#include "app/files/user-folder/user-paths.h"
#include "app/match/view/match-entry.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/mods/start-gaps.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/menu-host.h"
#include "app/screens/settings/profile-layers.h"
#include "app/screens/settings/settings-state.h"
#include "checks/frames/presented-frames.h"
#include "checks/headless/headless-match.h"
#include "checks/mods/install-driver.h"
#include "checks/settings-clicks.h"
#include "ui/engine-settings/dialog/dialog-input.h"
#include "ui/engine-settings/settings-keys.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using mod_install::Answer;
using ui::engine_settings::Dialog;
using ui::engine_settings::DialogAction;

// Goes at the end of a profile, which can then be read but not resolved. others() looks for the
// hack's name in the refusal.
constexpr const char* no_such_hack = "hacks:\n  example.no-such-hack: true\n";

// Makes the folders on the way and replaces what the file held.
void write(const fs::path& file, const std::string& text) {
  fs::create_directories(file.parent_path());
  std::ofstream{file, std::ios::binary} << text;
}

struct InstallCheck : InstallDriver {
  // Worked out from `mods`, which the base already holds when these are set. The kept version lies
  // inside the mod's own folder, so whatever moves the folder moves both.
  const fs::path mod = mods / "example-mod", kept = mod / ".backup", broken = mods / "broken-mod";

  // Compares the folder chosen in the options and also the profile loaded from it, since either
  // could be right without the other.
  bool plays_example(int revision) const {
    const auto* profile = mod_profile(runtime);
    return plays_mod(runtime.options) && played_mod_folder(runtime.options) == mod && profile &&
           profile->id == "example-mod" && profile->packaging.revision == revision;
  }
  void forget_mod() const {
    PreferenceStore& store = runtime.preferences.make();
    // Marks the store as changed only if there was an entry to take out.
    if (store.values.erase(std::string{ui::engine_settings::mod_directory_key}) > 0) store.changed = true;
  }
  // True when the dialog is still open and its page shows no notice about a folder.
  bool dialog_is_calm() const {
    const Dialog* dialog = engine_settings_dialog(runtime);
    return dialog && dialog->folder_notice.empty();
  }

  // --- Packages, one after the other ---

  void first_install() {
    // Nothing is offered here: the package that doesn't exist was named at the program's start,
    // and its refusal has to come up by itself.
    wait_for_prompt("the missing package");
    require(titled("MOD NOT INSTALLED") && says("It cannot be read."), "a missing package is not refused");
    press(SDLK_RETURN);
    require(!shown(), "Enter did not close the refusal");

    static std::string dropped;  // the event borrows it
    // The whole mod lies one folder down, with the files that macOS adds both inside that folder
    // and beside it. The install must find the profile there, name the folder after the id,
    // example-mod, and leave those files out.
    dropped = path_to_utf8(
        pack("Example Mod.zqmod", {{"Example Mod/", ""},
                                   {"Example Mod/zqmod.yaml", profile("example-mod", "Example Mod", "1.0", 1)},
                                   {"Example Mod/units/readme.txt", "revision 1"},
                                   {"Example Mod/.DS_Store", "finder"},
                                   {"__MACOSX/Example Mod/._zqmod.yaml", "attributes"}}));
    SDL_Event drop{};
    drop.type = SDL_EVENT_DROP_FILE;
    drop.drop.windowID = SDL_GetWindowID(runtime.sdl.window);
    drop.drop.data = dropped.c_str();
    // Goes through SDL's event queue and not through offer(), so that the way in for a file
    // dropped on the window is tried as well.
    require(SDL_PushEvent(&drop), "the drop could not be sent");
    wait_for_prompt("the dropped package");
    require(titled("MOD INSTALLED"), "a new mod was not installed with no question");
    require(!menu_opens_engine_settings(runtime), "the options would open behind the notice");
    require(revision(mod) == 1 && !fs::exists(kept), "the new mod is not in its folder");
    require(!fs::exists(mod / ".DS_Store") && !fs::exists(mods / "__MACOSX"), "macOS's own files were unpacked");
    require(nothing_left(), "the install left a folder of its own");
    take_snapshot("installed");
    answer(Answer::open_folder);
    const auto& opened = runtime.user_folder.get()->opened_folders;
    // The folder opened last is read from the game's own list and brought to the same plain form
    // as `mod` before they are compared.
    require(!opened.empty() && plain_folder(opened.back()) == mod, "OPEN FOLDER did not show the mod's folder");
    press(SDLK_ESCAPE);
    require(!shown(), "Escape did not close the notice");
  }

  // Revisions installed and kept, step by step: 1 and none, 2 and 1, then 3 and 2. The reinstall
  // of 3 and the declined 1 must both leave it at 3 and 2.
  void updates() {
    offer(pack_example("1.0", 2), "the second revision");
    require(titled("UPDATE MOD") && says("revision 1, is installed. Replace it with revision 2"),
            "an update was not asked");
    press(SDLK_ESCAPE);
    require(!shown() && revision(mod) == 1, "CANCEL changed the folder");
    // Escape ended the first offer, so the package has to be offered again to be accepted.
    offer(pack_example("1.0", 2), "the second revision again");
    press(SDLK_RETURN);
    wait_for_prompt("the update's outcome");
    require(titled("MOD UPDATED"), "the update was not told");
    require(revision(mod) == 2 && revision(kept) == 1, "REPLACE did not keep the first revision");
    press(SDLK_RETURN);

    offer(pack_example("1.0", 3), "the third revision");
    require(says("The folder kept for ROLL BACK (1.0 revision 1) is removed."),
            "the kept version's removal is not said");
    // This update removes the kept revision 1 for good, so Enter alone must not start it. That is
    // why REPLACE is clicked here, while Enter was enough for the second revision.
    require(asks_first_for(Answer::cancel), "CANCEL is not marked first");
    answer(Answer::replace);
    close_prompt("the third revision's outcome");
    // Dropped folders may still be there when the outcome shows, so wait before looking for
    // leftovers.
    wait_for_deletions();
    require(revision(mod) == 3 && revision(kept) == 2, "the third revision did not keep the second");
    require(!fs::exists(kept / ".backup") && nothing_left(), "the first revision is still kept");

    // A file that the package doesn't have shows whether a reinstall replaces the folder whole or
    // merely writes over it.
    write(mod / "added.txt", "added");
    offer(pack_example("1.0", 3), "the same revision");
    require(titled("ALREADY INSTALLED"), "a reinstall was not asked");
    answer(Answer::reinstall);
    close_prompt("the reinstall's outcome");
    wait_for_deletions();
    // The kept version must still be 2. Were the reinstalled 3 kept in its place, ROLL BACK would
    // have nothing older to go back to.
    require(!fs::exists(mod / "added.txt") && revision(kept) == 2,
            "the reinstall did not drop the added file and keep the version");
    offer(pack_example("1.0", 1), "the older revision");
    require(says("Revision 1 is older than the one installed."), "an older revision was not said to be older");
    press(SDLK_N);
    require(revision(mod) == 3, "declining changed the folder");
  }

  // Packages that must not go into the folder they would usually get: another version of the mod,
  // a mod whose folder holds something else, and one with a broken profile.
  void others() {
    offer(pack_example("2.0", 1), "another version");
    require(titled("ANOTHER VERSION"), "another version was not asked about");
    take_snapshot("another-version");
    answer(Answer::install_alongside);
    close_prompt("the version alongside");
    // The version is added to the folder's name, which gives example-mod-2.0 beside the untouched
    // example-mod.
    require(mod_install::read_installed_mod(mods / "example-mod-2.0").mod.version == "2.0" && revision(mod) == 3,
            "the version was not installed alongside");

    // With no zqmod.yaml in it, the folder is no earlier version of the mod but somebody's files,
    // and they must survive.
    write(mods / "other-mod/notes.txt", "not a mod");
    offer(pack("other-mod-1.0.zqmod", {{"zqmod.yaml", profile("other-mod", "Other Mod", "1.0", 1)}}),
          "a folder in use");
    require(titled("FOLDER IN USE"), "a folder in use was not asked about");
    press(SDLK_Y);
    close_prompt("the other mod alongside");
    require(fs::exists(mods / "other-mod/notes.txt") && !fs::exists(mods / "other-mod/zqmod.yaml"),
            "the folder in use was changed");
    require(revision(mods / "other-mod-1.0") == 1, "the other mod was not installed alongside");

    offer(pack("broken.zqmod", {{"zqmod.yaml", profile("broken-package", "Broken", "1.0", 1, no_such_hack)}}),
          "a profile that does not resolve");
    // Asks for the hack's name too, so that a refusal for some other reason doesn't pass.
    require(titled("MOD NOT INSTALLED") && says("Its zqmod.yaml has errors:") && says("no-such-hack"),
            "a broken profile was not refused with its diagnostic");
    press(SDLK_RETURN);
    require(!fs::exists(mods / "broken-package"), "a refused package was installed");
  }

  // --- Back to earlier versions ---

  // `meanwhile`: what happens while the question is open. True when the dialog has closed.
  template <class Meanwhile>
  bool roll_back(const fs::path& folder, const Meanwhile& meanwhile) {
    // The folders have changed since the list was last made, and the row is looked up in it, so it
    // is made anew before the dialog opens.
    list_offered_mods(runtime);
    open_engine_settings_dialog(runtime, ui::engine_settings::DialogKind::engine);
    Dialog& dialog = *engine_settings_dialog(runtime);
    show_page(dialog, ui::engine_settings::Page::mods);
    const i32 offered = offered_mod(dialog, path_to_utf8(folder));
    require(offered != ui::engine_settings::no_question, "Mods does not list the folder");
    require(click_roll_back(dialog, offered), "the folder's row shows no ROLL BACK");
    require(dialog.question_row != ui::engine_settings::no_question, "ROLL BACK asked no question");
    // Runs after the row has offered ROLL BACK and before the answer, which lets a caller spoil
    // what was offered.
    meanwhile();
    const DialogAction action = dialog_key(dialog, ui::engine_settings::DialogKey::accept);
    require(action == DialogAction::roll_back_mod, "ROLL BACK did not ask for it");
    return take_engine_settings_action(runtime, action);
  }
  bool roll_back(const fs::path& folder) {
    return roll_back(folder, [] {});
  }

  // Rewrites the kept profile of the broken mod, with or without the hack that keeps it from
  // resolving. Its id, version and revision stay the same.
  void write_kept_profile(bool playable) const {
    write(broken / ".backup/zqmod.yaml", profile("broken-mod", "Broken Mod", "1.0", 1, playable ? "" : no_such_hack));
  }

  // A roll back swaps the two versions: 3 with 2 kept becomes 2 with 3 kept, and a second one
  // restores the first state. That leaves revision 3 in place for play_it().
  void roll_backs() {
    roll_back(mod);
    require(revision(mod) == 2 && revision(kept) == 3, "ROLL BACK did not swap the versions");
    require(dialog_is_calm(), "ROLL BACK closed the dialog or failed");
    roll_back(mod);
    require(revision(mod) == 3 && revision(kept) == 2, "a second ROLL BACK did not swap them back");

    // Made by hand and not installed, because the installer refuses a profile that doesn't
    // resolve.
    write(broken / "zqmod.yaml", profile("broken-mod", "Broken Mod", "1.0", 2));
    write_kept_profile(false);
    list_offered_mods(runtime);
    const auto& offered = engine_settings_state(runtime).mods;
    const auto place = std::find(offered.folders.begin(), offered.folders.end(), path_to_utf8(broken));
    // The details run parallel to the folders, so a folder's place in one list finds its entry in
    // the other.
    require(place != offered.folders.end() &&
                offered.details[static_cast<std::size_t>(place - offered.folders.begin())].roll_back_to.empty(),
            "ROLL BACK is offered for a kept version that cannot be played");

    write_kept_profile(true);
    // The kept version is playable when the row is drawn and broken by the time the answer comes.
    // The game must look again then, refuse and leave revision 2 where it is.
    roll_back(broken, [this] { write_kept_profile(false); });
    require(titled("MOD NOT ROLLED BACK") &&
                says("Broken Mod 1.0 revision 1, the version kept for ROLL BACK, cannot be played.") &&
                says("Nothing was changed."),
            "an unplayable kept version was not refused in a prompt");
    require(revision(broken) == 2, "an unplayable kept version was rolled back to");
    require(dialog_is_calm(), "the refusal closed the dialog or went to the page's note");
    press(SDLK_RETURN);
    require(!shown(), "Enter did not close the roll back's refusal");
    require(engine_settings_dialog(runtime), "the refusal's OK closed the dialog");
    // The refusal left the options open, so they are closed before the next package is offered.
    take_engine_settings_action(runtime, DialogAction::cancel);
    wait_for_deletions();
  }

  // Reinstalls revision 3 just to get an outcome that offers PLAY NOW. That stores the mod's
  // folder and asks for the restart that begins run 1.
  void play_it() {
    offer(pack_example("1.0", 3), "the last reinstall");
    answer(Answer::reinstall);
    wait_for_prompt("the last reinstall's outcome");
    require(std::ranges::count(shown()->answers, Answer::play_now) != 0, "the update offers no PLAY NOW");
    answer(Answer::play_now);
    require(runtime.state.soft_restart, "PLAY NOW did not end the run");
    require(runtime.preferences.make().values[std::string{ui::engine_settings::mod_directory_key}] == path_to_utf8(mod),
            "PLAY NOW did not store the mod");
  }

  // --- The runs ---

  void run_0() {
    // Stands before the removal below, which would otherwise delete the folder of the mod being
    // played.
    require(!plays_mod(runtime.options) || played_mod_folder(runtime.options) != mod,
            "an earlier run of the check that stopped left its mod chosen; start it again");
    forget_mod();
    std::error_code ignored;
    // Clears both folders whole. Errors are ignored because something left over shows up soon
    // enough: first_install() expects a new mod to go in with no question.
    fs::remove_all(mods, ignored);
    fs::remove_all(files, ignored);
    first_install();
    updates();
    others();
    roll_backs();
    play_it();
    std::puts("mod install check: run 0 installed, updated, rolled back and played the mod");
  }

  // A mod being played can't be replaced under the game, so its update is staged beside it and put
  // in place between runs. The restart for it has to wait until the player is back at a menu.
  void run_1() {
    require(plays_example(3), "the run does not play the third revision");
    offer(pack_example("1.0", 4), "an update of the mod played");
    require(says("The game reloads its data for the mod"), "the update does not say the game reloads");
    answer(Answer::replace);
    start_benchmark_skirmish(runtime);  // as a client may
    leave_match(runtime);               // the player still looks at its end
    // Gives the game plenty of steps in which it could restart wrongly. The match has been left
    // but no menu is loaded yet, so the flag has to stay down throughout.
    for (int i = 0; i < 400 && !runtime.state.soft_restart; ++i) tell_mod_installs(runtime);
    require(!runtime.state.soft_restart, "the update of the mod played cut a match or its end off");
    load(runtime, Screen::main_menu);
    for (int i = 0; i < 400 && !runtime.state.soft_restart; ++i) tell_mod_installs(runtime);
    require(runtime.state.soft_restart, "the update of the mod played did not end the run");
    // Until the run ends, revision 3 stays in the mod's folder, 4 waits whole in the staging
    // folder, and the change is noted for the next start.
    require(revision(mod) == 3, "the mod played changed before its run ended");
    require(revision(mods / ".zqmod-staging-example-mod") == 4, "the new revision is not staged whole");
    require(mod_install::pending_change_waiting(), "no change waits for the run's end");
    std::puts("mod install check: run 1 staged the update of the mod played");
  }

  // The number is compared with the folders; the name is just for the messages.
  struct Revision {
    int number;
    std::string name;
  };
  // What was done between two runs.
  void expect_change(const std::string& change, const Revision& now, const Revision& before, const char* told,
                     const char* untold) {
    // Looks at the folders before the prompt: the change was made before this run began, and what
    // is left to do is to tell the player.
    require(plays_example(now.number), "the run does not play the " + now.name + " revision");
    require(revision(kept) == before.number, change + " between runs did not keep the " + before.name + " revision");
    wait_for_prompt(change + "'s outcome");
    require(titled("MOD UPDATED") && says(told), untold);
    press(SDLK_RETURN);
    wait_for_deletions();
    require(nothing_left(), change + " between runs left a folder of its own");
  }

  // Finds 4 installed with 3 kept, then rolls back. With the mod in play that closes the dialog
  // and ends the run, where roll_backs() saw the dialog stay open.
  void run_2() {
    expect_change("the update", {4, "fourth"}, {3, "third"}, "is now 1.0 revision 4",
                  "the update between runs was not told");
    require(roll_back(mod), "ROLL BACK of the mod played did not close the dialog");
    require(runtime.state.soft_restart && mod_install::pending_change_waiting(),
            "ROLL BACK of the mod played did not end the run");
    std::puts("mod install check: run 2 rolled back the mod played");
  }

  void run_3() {
    expect_change("the roll back", {3, "rolled back"}, {4, "fourth"}, "is back to 1.0 revision 3",
                  "the roll back was not told");
    std::error_code ignored;  // the next run finds out
    // Moves the mod out of its place with nothing put there instead, the state between the two
    // renames of a replace. The kept revision 4 goes along inside it.
    fs::rename(mod, mods / ".zqmod-old-example-mod", ignored);
    request_soft_restart(runtime.state);
    std::puts("mod install check: run 3 left the mod's folder as a stop mid-replace would");
  }

  // Before this run the game must have moved the folder back, and early enough that the mod
  // setting wasn't dropped for naming a missing folder.
  void run_4() {
    require(plays_example(3), "the mod played was dropped after a stop mid-replace");
    require(engine_settings_state(runtime).missing_mod_directory.empty(), "the mod setting was dropped");
    require(revision(kept) == 4 && nothing_left(), "the recovery did not settle the folder");
    // Comes last, so that the player isn't left with the check's mod chosen and run_0() may start
    // again.
    forget_mod();
    std::puts("mod install check: passed");
  }

  void run() {
    require(runtime.sdl.window, "the check needs the SDL presenter");
    runtime.mod_install.make().for_nobody = true;
    // Holds the front end's clock at one value, so that its timing doesn't depend on how long the
    // file work takes.
    frontend_view(runtime).held_clock = 1000;
    if (!runtime.options.snapshot.empty() && !resize_check_window(runtime, 1280, 720)) {
      throw std::runtime_error(std::string{"SDL_SetWindowSize: "} + SDL_GetError());
    }
    load(runtime, Screen::main_menu);
    require(engine_settings_fonts(runtime), "the dialog's fonts did not load");
    // Indexed by the start pass, held to the last entry: pass 2 is run_2, while 4 and whatever
    // lies above it are run_4.
    constexpr void (InstallCheck::*runs[])() = {&InstallCheck::run_0, &InstallCheck::run_1, &InstallCheck::run_2,
                                                &InstallCheck::run_3, &InstallCheck::run_4};
    (this->*runs[std::min<std::size_t>(runtime.options.start_pass, std::size(runs) - 1)])();
  }
};

}  // namespace

void check_mod_install(Runtime& runtime) {
  // For a player's folder /a/player, mods go to /a/player/Mods and packages are made in /a/files,
  // outside it. run_0() empties both.
  const fs::path folder = plain_folder(fs::absolute(user_folder(runtime)));
  // Must hold before run(), whose first pass deletes folders under this path.
  InstallDriver::require(!user_folder(runtime).empty(), "the run has no folder of the player's own");
  InstallCheck{{runtime, folder / "Mods", folder.parent_path() / "files"}}.run();
}

}  // namespace zq::app
