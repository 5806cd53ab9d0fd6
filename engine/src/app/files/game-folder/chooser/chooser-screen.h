// Chooser screen: asks the player for the game's folder, in the game's own window.
#pragma once

#include "app/files/game-folder/game-directory.h"

namespace zq::app {

struct HostDisplay;
struct Options;

// Returns when the player has chosen a folder that can be played; nothing when the player quits. Opens the window if
// need be, and throws std::runtime_error when it can't.
std::optional<GameDirectory> choose_game_directory(const Options& options, HostDisplay& display,
                                                   const GameFilesNeeded& needed);

}  // namespace zq::app
