// Settings page: what the settings dialog says of the imported game files, and the way from there to their screen.
#pragma once

#include <optional>

#include "app/files/game-files/staging/import-paths.h"

namespace zq::ui::engine_settings {
struct Dialog;
}

namespace zq::app {

class Runtime;
struct Options;

// Nothing where game files aren't imported; those below then do nothing.
std::optional<game_files::ImportPaths> import_paths_of(const Options& options);

void fill_game_files_rows(const Options&, ui::engine_settings::Dialog& dialog);
void open_game_files_manage(Runtime&);  // returns when the player has left the screen
void apply_game_files_backups(const Options&, bool keep);

}  // namespace zq::app
