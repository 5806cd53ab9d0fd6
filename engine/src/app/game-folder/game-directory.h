// Which folder the game is played from: the named one, the one chosen earlier, or one that a launcher has installed.
#pragma once

#include <functional>

#include "app/game-folder/game-install.h"
#include "platform/game-installs.h"
#include "platform/preferences.h"

namespace zq::app {

enum class GameDirectorySource : u8 { command_line, stored, picked, default_folder, found };

struct GameDirectoryRequest {
  std::filesystem::path game_dir{};  // as named, empty for none
  std::optional<std::string> stored{};
  bool choose = false;      // ask, whatever is known
  bool unattended = false;  // nobody can answer
  bool archives_named = false;
  std::vector<platform::game_installs::Candidate> candidates{};
};

enum class Notice : u8 { info, warning };

struct GameDirectoryHost {
  std::function<void(Notice notice, const std::string& message)> tell;
  std::function<GameInstall(const std::filesystem::path& folder)> inspect;
};

struct GameDirectory {
  std::filesystem::path folder;
  std::vector<std::filesystem::path> archives;
  GameDirectorySource source = GameDirectorySource::command_line;
  std::filesystem::path data_folder;
  std::vector<std::filesystem::path> search_folders;
  std::shared_ptr<const data::mod_profile::ModProfile> profile;
  std::vector<std::string> profile_warnings;
  std::optional<platform::game_installs::Candidate> found;
};

// Nothing when the player was told that there is no game; throws a line when the run can't go on.
std::optional<GameDirectory> resolve_game_directory(const GameDirectoryRequest& request, const GameDirectoryHost& host);

// For the player, once the game runs from a folder that was found.
std::string found_install_notice(const platform::game_installs::Candidate& candidate);

bool unattended_environment(std::string_view ci, std::string_view video_drivers);

std::optional<std::string> stored_game_directory(const platform::preferences::Map& preferences);
void remember_game_directory(platform::preferences::Map& preferences, const std::filesystem::path& folder);
std::filesystem::path chosen_mod_directory(const std::filesystem::path& named, bool base_game,
                                           const platform::preferences::Map& preferences);
void remember_mod_directory(platform::preferences::Map& preferences, const std::filesystem::path& folder);

}  // namespace zq::app
