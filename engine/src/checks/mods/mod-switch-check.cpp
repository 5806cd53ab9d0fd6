/*
 * Switches by way of the options between No Mod and two test mods, one switch in each run, and
 * each switch ends its run in a soft restart. The first run writes the two mods. Each run then
 * proves that it plays what the one before chose and picks the next in the ring. The choice is
 * carried both by the stored preferences and by `chosen_before`, which outlives a run, and the two
 * must agree.
 */
#include "checks/mods/mod-switch-check.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <fstream>
#include <optional>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/files/user-folder/player-folder.h"
#include "app/files/user-folder/user-paths.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/profile-layers.h"
#include "app/screens/settings/settings-state.h"
#include "checks/reports.h"
#include "checks/settings-clicks.h"
#include "ui/engine-settings/dialog/dialog-input.h"
#include "ui/engine-settings/dialog/mods-page.h"
#include "ui/engine-settings/settings-keys.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using namespace ui::engine_settings;

// Passes 0 to 9 make one switch each, and pass 10 just looks at the last one and clears up. From
// No Mod the places played are 0, 1, 2, 0 and so on, which ends at 10 % 3 = 1.
constexpr u32 switches = 10;

// Place 0 is No Mod. It has no folder or profile to write, so the loop over the folders starts at
// 1.
constexpr std::array<const char*, 3> ids{"", "switch-check-alpha", "switch-check-beta"};  // played in turn

// The folder that the run before switched to. Each run has a `Runtime` of its own.
std::optional<std::string> chosen_before;

constexpr Requirement require_switch{"mod switch check: "};

void write_test_mod(const fs::path& folder, const std::string& id, const char* name, const char* version,
                    const char* which) {
  fs::create_directories(folder);
  std::ofstream file{folder / "zqmod.yaml", std::ios::binary};
  file << "zqmod: 1\nid: " << id << "\nname: " << name << "\nversion: \"" << version << "\"\ndescription: The " << which
       << " profile the mod switch check plays.\nrequires: {base: bm-3.1c, catalogue: 1}\n"
          "author: {name: unknown}\npackaging: {revision: 1, date: 2026-10-04, packager: Zaqmire}\n";
  // Closed first, so that the test also sees a failure to write out what was buffered.
  file.close();
  require_switch(!file.fail(), "a test profile could not be written");
}

struct SwitchCheck {
  Runtime& runtime;
  // Place 0 stays empty, which is also how the setting reads with no mod chosen, so one search
  // serves all three.
  std::array<std::string, ids.size()> folders{};  // as the settings name them

  void find_folders() {
    const fs::path mods = plain_folder(fs::absolute(user_folder(runtime))) / "Mods";
    for (std::size_t i = 1; i < ids.size(); ++i) folders[i] = path_to_utf8(mods / ids[i]);
    // Later runs need the paths again but find the profiles already on disk. Just the first writes
    // them, and then renews the list of mods, which was made without them.
    if (runtime.options.start_pass > 0) return;
    write_test_mod(mods / ids[1], ids[1], "Switch Check Alpha", "1.0", "first");
    write_test_mod(mods / ids[2], ids[2], "Switch Check Beta", "2.0", "second");
    list_offered_mods(runtime);
  }

  // Gives the place in the ring of the mod being played, after comparing the setting, the choice
  // of the run before and the loaded profile.
  std::size_t played() const {
    const auto folder = std::find(folders.begin(), folders.end(), engine_settings(runtime).mod_directory);
    require_switch(folder != folders.end(), "the run plays a mod the check did not choose");
    // The first run has nothing to compare with and may start from any of the three places.
    require_switch(!chosen_before || *folder == *chosen_before,
                   "the run does not play the mod that the one before chose");
    const auto place = static_cast<std::size_t>(folder - folders.begin());
    const auto* profile = mod_profile(runtime);
    const std::string id = profile ? profile->id : "";
    if (place > 0) {
      require_switch(id == ids[place], "the mod chosen does not play its own profile");
    } else {
      // Without a mod there may still be a profile with an id of its own, so just the two test ids
      // are ruled out.
      require_switch(id != ids[1] && id != ids[2], "No Mod plays a test profile");
    }
    return place;
  }

  // The click must open the question for this very row; the setting changes only when that is
  // answered.
  static void ask_to_switch(Dialog& dialog, i32 mod, const char* otherwise) {
    require_switch(click_mod(dialog, mod), "the next mod's row is not shown");
    require_switch(dialog.question_row == mod, otherwise);
  }

  void switch_to(Dialog& dialog, const std::string& folder) {
    const i32 mod = offered_mod(dialog, folder);
    require_switch(mod != no_question, "Mods does not list the next mod");
    ask_to_switch(dialog, mod, "a click on a row did not ask to switch to it");
    // One try of CANCEL is enough, so the first run makes it. It must drop the question and leave
    // the draft as it was, and then the row is clicked again for the real switch.
    if (runtime.options.start_pass == 0) {
      const std::string before = dialog.draft.mod_directory;
      require_switch(dialog_key(dialog, DialogKey::back) == DialogAction::redraw &&
                         dialog.question_row == no_question && dialog.draft.mod_directory == before,
                     "CANCEL changed the Mod setting or left the question");
      ask_to_switch(dialog, mod, "a second click did not ask again");
    }
    const DialogAction action = dialog_key(dialog, DialogKey::accept);
    require_switch(action == DialogAction::switch_mod, "SWITCH did not ask for the switch");
    // Accepting changes the draft alone. Taking the action below is what stores it, closes the
    // dialog and asks for the restart.
    require_switch(dialog.draft.mod_directory == folder, "SWITCH did not choose the mod");
    take_engine_settings_action(runtime, action);
    require_switch(runtime.state.soft_restart && !engine_settings_dialog(runtime),
                   "SWITCH did not close the dialog and end the run");
    const auto& preferences = runtime.preferences.make().values;
    const auto stored = preferences.find(std::string{ui::engine_settings::mod_directory_key});
    // A missing entry counts as No Mod, so the store may either drop the entry or hold an empty
    // one.
    require_switch((stored == preferences.end() ? "" : stored->second) == folder, "SWITCH did not store the mod");
    // Set once the whole switch has held, for played() in the next run to compare with.
    chosen_before = folder;
  }

  // The player's own choice of a mod isn't to be one of these.
  void forget_choice() {
    // Closes the dialog before the entry is taken out of the store.
    take_engine_settings_action(runtime, DialogAction::cancel);
    PreferenceStore& store = runtime.preferences.make();
    store.values.erase(std::string{ui::engine_settings::mod_directory_key});
    store.changed = true;
    std::printf("mod switch check: %u switches made\n", switches);
  }

  void run() {
    require_switch(!user_folder(runtime).empty(), "the run has no folder of the player's own");
    find_folders();
    const std::size_t place = played();
    std::printf("mod switch check: run %u plays %s\n", runtime.options.start_pass, place ? ids[place] : "No Mod");
    open_engine_settings_dialog(runtime, DialogKind::engine);
    Dialog& dialog = *engine_settings_dialog(runtime);
    show_page(dialog, Page::mods);
    const std::vector<ModRow> rows = mod_rows(dialog);
    require_switch(!rows.empty() && rows[0].playing, "Mods does not list the mod played first");
    // Compares by the mod's number, so the first row must be the one for the folder played, or for
    // No Mod at place 0.
    require_switch(rows[0].mod == offered_mod(dialog, folders[place]),
                   "Mods lists another mod first than the one played");
    if (runtime.options.start_pass >= switches) return forget_choice();
    // Goes round the ring: from place 2 the next is (2 + 1) % 3 = 0, which is No Mod.
    switch_to(dialog, folders[(place + 1) % folders.size()]);
  }
};

}  // namespace

void check_mod_switch(Runtime& runtime) { SwitchCheck{runtime}.run(); }

}  // namespace zq::app
