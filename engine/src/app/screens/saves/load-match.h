// Loading a saved match.
#pragma once

#include <filesystem>
#include <stdexcept>

namespace zq::app {

class Runtime;

// Why a file is none that this game can go on with, in words for the player.
struct SaveRefused : std::runtime_error {
  using runtime_error::runtime_error;
};

// Leaves a running match only when the file has been checked, and never leaves half a match behind. Says in the status
// text how it went.
bool load_saved_game(Runtime&, const std::filesystem::path& path);

// When the match has ended: the next game has the player's own limit again, unless he has chosen another meanwhile.
void return_unit_limit(Runtime&);

}  // namespace zq::app
