// Finding the game's folder at the start, while there is no window to ask the player in.
#pragma once

#include "app/files/game-folder/game-directory.h"

namespace zq::app {

struct Options;

// Nothing when there is no game to play: `needed` then asks for a screen, or the player has been told. Without
// `needed` no screen can be shown.
std::optional<GameDirectory> find_game_directory(const Options& options, GameFilesNeeded* needed);

// A folder that the player named on such a screen. Nothing when it can't be played; `problem` says why.
std::optional<GameDirectory> take_chosen_folder(const Options& options, const std::filesystem::path& folder,
                                                std::string& problem);

bool unattended_run(const Options& options);  // nobody can answer a dialog
bool folder_chooser_offered(const Options& options);
std::filesystem::path data_folder_of(const Options& options);  // throws when the system knows none

}  // namespace zq::app
