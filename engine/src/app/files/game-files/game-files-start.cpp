/*
 * Prepares a start on a device that imports game files, then keeps the import screen going until a
 * game folder is found. begin_game_files fills a GameFilesStart: destination and paths first, then
 * the settings, then what recovery found. run_game_files_until_resolved takes that state, hands
 * the recovery result and the reason for asking to the screen, and searches for the folder again
 * after each pass. `needed` carries the reason from one search to the next screen.
 */
#include "app/files/game-files/game-files-start.h"

#include <cstdio>
#include <utility>

#include "app/core/options/options.h"
#include "app/core/runtime/run-modes.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/output/window/host-display.h"
#include "app/files/game-files/screen/screen.h"
#include "app/files/game-folder/failed-starts.h"
#include "app/files/game-folder/game-folder-search.h"
#include "ui/engine-settings/settings-keys.h"

namespace zq::app {

std::optional<std::filesystem::path> import_destination() {
  const GameFilesHooks& hooks = game_files_hooks();
  const auto folder = game_files_import_offered(hooks) ? hooks.game_folder() : std::nullopt;
  return folder && !folder->empty() ? std::optional{path_from_utf8(*folder)} : std::nullopt;
}

GameFilesStart begin_game_files(const Options& options) {
  GameFilesStart start;
  const auto destination = import_destination();
  if (!destination) return start;
  try {
    start.import_paths = game_files::import_paths(*destination, data_folder_of(options));
  } catch (const std::exception& error) {
    // `requested` is still false here, so a failure to work out the paths counts as no import, and
    // read_game_files_settings will return at once.
    std::fprintf(stderr, "zaqmire: the game files cannot be brought in: %s\n", error.what());
    return start;
  }
  start.requested = true;
  start.screen_allowed = !options.no_game_files_screen;
  read_game_files_settings(start, options);
  // Recovery is told whether the files are backed up, so the settings must have been read before
  // it.
  start.recovery = recover_import(game_files_hooks(), start.import_paths, start.backed_up);
  return start;
}

void read_game_files_settings(GameFilesStart& start, const Options& options) {
  // A run that nobody watches must not depend on what a player once chose.
  if (!start.requested || (options.unattended && !options.preferences_file)) return;
  start.preferences = platform::preferences::load(preference_file(options.preferences_file));
  start.backed_up = ui::engine_settings::read_settings(start.preferences, {}, false).game_files_backed_up;
}

bool run_game_files_until_resolved(const Options& options, HostDisplay& display, GameFilesStart& start,
                                   GameFilesNeeded& needed, std::optional<GameDirectory>& directory) {
  while (!directory && needed.needed && !needed.chooser) {
    if (!display.initialized) display.initialize(options);
    // The exchanges empty `start.recovery` and `needed`. The recovery result thus reaches the
    // first screen alone, and the search below fills a fresh `needed`.
    GameFilesScreenRequest request{
        .window = display.window,
        .renderer = display.renderer_host.renderer.get(),
        .renderer_host = &display.renderer_host,
        .paths = start.import_paths,
        .recovery = std::exchange(start.recovery, {}),
        .needed = std::exchange(needed, {}),
        .mod_choice = {chosen_mod_directory(options.mod_dir, options.base_game, start.preferences), options.mod_file,
                       options.accept_unimplemented_hacks, &start.preferences},
        .preferences_file = options.preferences_file};
    // A chosen mod that went with the game files must not make their replacement unplayable.
    if (options.mod_dir.empty() && !game_files::is_folder(request.mod_choice.mod_folder)) {
      request.mod_choice.mod_folder.clear();
    }
    if (options.check_game_files) request.pass_hook = run_modes().game_files.hooks();
    if (run_game_files_screen(request) == GameFilesResult::quit) return false;
    forget_failed_starts();  // the files may be others now
    // This search decides the loop: a folder found, nothing needed or a need for the chooser ends
    // it with true.
    directory = find_game_directory(options, &needed);
  }
  return true;
}

}  // namespace zq::app
