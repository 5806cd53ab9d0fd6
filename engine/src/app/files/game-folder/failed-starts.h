// Failed starts: what the player had chosen when the game could not start, so that it goes on without it.
//
// Kept for the whole process. Used by the thread of the program's start and of the game.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

namespace zq::app {

struct StartChoice {
  std::filesystem::path game_folder;
  std::filesystem::path mod_folder{};  // empty for none
};

// False when this very choice has failed before: nothing has changed since.
bool note_failed_start(const StartChoice& choice, const std::string& reason);
std::string failed_start_reason(const StartChoice& choice);  // empty when it hasn't failed
std::optional<std::filesystem::path> failed_game_folder();   // the last one that failed without a mod
void forget_failed_starts();
void forget_failed_games();  // without a mod: whoever is asked for the folder again may have mended it

}  // namespace zq::app
