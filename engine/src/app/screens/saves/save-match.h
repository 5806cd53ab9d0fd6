// Saving a match.
#pragma once

#include <filesystem>
#include <string>

#include "base/numbers.h"
#include "ui/frontend/saved-games.h"

namespace zq::app {

class Runtime;

// Says in the status text how it went. A file of that name is replaced only when all is written.
bool save_match_game(Runtime&, const std::filesystem::path& path, const std::string& description, i32 game_id);

// The same for a game that a command line saves, at the console or at the program's start: nobody has described it.
bool save_command_line_game(Runtime&, const std::filesystem::path& path);

// The same after a mission, for the one that the player would go on with.
bool save_between_missions(Runtime&, const std::filesystem::path& path, const std::string& description, i32 game_id);

// What a saved game would tell of itself now, without a title and a file.
ui::frontend::SavedGame game_to_save(Runtime&);

ui::frontend::SavedRadar saved_radar(Runtime&);  // of the running match; empty before its first frame

// One number for all that a saved game keeps of the running match.
u64 match_world_digest(Runtime&);

}  // namespace zq::app
