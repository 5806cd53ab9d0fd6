// Folder browsing: what a folder holds for the player who looks for the game.
#pragma once

#include <string>

namespace zq::app {

struct GameDirectory;

std::string verdict_of(const GameDirectory& directory);  // what can be played there

}  // namespace zq::app
