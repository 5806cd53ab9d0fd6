// Finding the game's folder at the start, with message boxes for the player.
#pragma once

#include "app/game-folder/game-directory.h"
#include "app/options/options.h"

namespace zq::app {

// Nothing when there is no game to play and the player has been told so.
std::optional<GameDirectory> find_game_directory(const Options& options);

void tell_player(Notice notice, const std::string& message);

}  // namespace zq::app
