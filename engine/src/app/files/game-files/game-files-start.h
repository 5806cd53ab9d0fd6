// Game-files start: where a device imports the game's files, finishes what an earlier run left, and asks for the files
// when there are none.
#pragma once

#include "app/files/game-files/staging/recovery.h"
#include "app/files/game-folder/game-directory.h"

namespace zq::app {

struct HostDisplay;
struct Options;

struct GameFilesStart {
  bool requested = false;  // the device imports game files
  bool screen_allowed = false;
  game_files::ImportPaths import_paths;
  platform::preferences::Map preferences;
  bool backed_up = false;
  game_files::RecoveryResult recovery;
};

std::optional<std::filesystem::path> import_destination();  // nothing where game files aren't imported

// Once, before anything opens the game's files.
GameFilesStart begin_game_files(const Options& options);
void read_game_files_settings(GameFilesStart& start, const Options& options);  // they may change with each pass

// Shows the screen until there is a game to play, or something else is `needed`. False when the player quits.
bool run_game_files_until_resolved(const Options& options, HostDisplay& display, GameFilesStart& start,
                                   GameFilesNeeded& needed, std::optional<GameDirectory>& directory);

}  // namespace zq::app
