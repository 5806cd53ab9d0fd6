/*
 * Brings the player's Mods folder into order, at the start of a pass and between two passes.
 * `settle_mods_folder` works out the user folder from the options and the saved preferences,
 * recovers interrupted changes there and keeps the discards that this yields.
 */
#include "app/program/startup/mods-recovery.h"

#include <cstdio>
#include <exception>

#include "app/core/options/names.h"
#include "app/core/options/options.h"
#include "app/files/game-folder/game-directory.h"
#include "app/files/mod-packages/pending-change.h"
#include "app/files/mods/mod-switch.h"
#include "app/files/user-folder/user-paths.h"
#include "platform/storage/preferences.h"

namespace zq::app {

void settle_mods_folder(const Options& options) {
  namespace fs = std::filesystem;
  try {
    const fs::path file = preference_file(options.preferences_file);
    // On a first start there is no preference file yet; an empty map then stands for it.
    const auto preferences = fs::exists(file) ? platform::preferences::load(file) : platform::preferences::Map{};
    std::string ignored;  // told when the run starts
    const fs::path folder =
        own_user_folder({options.user_folder, options.preferences_file, file}, preferences, ignored);
    mod_install::keep_discards(mod_install::recover_changes(folder / "Mods", {}).discards);
  } catch (const std::exception& error) {
    mod_install::log_line(std::string{"nothing settled: "} + error.what());
  }
}

void finish_mod_change_between_runs() { mod_install::finish_pending_change(waiting_moves()); }

}  // namespace zq::app
