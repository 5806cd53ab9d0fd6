// Which folder the game is played from: the named one, the one chosen earlier, one that a launcher has installed, or
// the one that the player picks.
#pragma once

#include <functional>

#include "app/files/game-folder/game-install.h"
#include "platform/launchers/game-installs.h"
#include "platform/storage/preferences.h"

namespace zq::app {

enum class GameDirectorySource : u8 { command_line, stored, picked, default_folder, found };

// All that is known before the decision.
struct GameDirectoryRequest {
  std::filesystem::path game_dir{};  // as named, empty for none
  std::optional<std::string> stored{};
  bool choose = false;      // ask, whatever is known
  bool unattended = false;  // nobody can answer
  bool archives_named = false;
  std::filesystem::path default_folder{};  // of devices that have one
  std::string command_line_hint{};         // such a device's words in place of how to name a folder
  bool files_screen_offered = false;
  std::string retry_text{};  // such a device's button to look again
  std::vector<platform::game_installs::Candidate> candidates{};
  bool chooser_offered = false;
  bool steam_game_mode = false;  // no dialog of the desktop would be seen
};

enum class FolderPick : u8 { picked, cancelled, failed };
enum class Notice : u8 { info, warning, error };

// Ways to the player; those marked may be missing.
struct GameDirectoryHost {
  using Path = std::filesystem::path;
  std::function<void(Notice notice, const std::string& message)> tell;
  std::function<GameInstall(const Path& folder)> inspect;
  std::function<FolderPick(const Path& start, Path& picked, std::string& error)> pick{};            // may be missing
  std::function<bool(Notice notice, const std::string& message, const std::string& button)> ask{};  // may be missing
  std::function<std::optional<Path>()> find_default{};                                              // may be missing
};

struct GameDirectory {
  std::filesystem::path folder;  // as named, stored, found or picked
  std::vector<std::filesystem::path> archives;
  GameDirectorySource source = GameDirectorySource::command_line;
  std::filesystem::path data_folder;  // holds the archives
  DemoSetup demo;
  std::vector<std::filesystem::path> search_folders;
  std::shared_ptr<const data::mod_profile::ModProfile> profile;
  std::vector<std::string> profile_warnings;
  std::optional<platform::game_installs::Candidate> found;
};

struct RefusedFolder {
  std::filesystem::path folder;
  std::string problem;  // for the player
};

// What a screen has to ask the player, when there is no folder.
struct GameFilesNeeded {
  bool needed = false;
  bool chooser = false;  // else the screen that brings game files in
  std::optional<RefusedFolder> default_folder, earlier_folder;
  std::vector<platform::game_installs::Candidate> candidates;  // that can be played
  bool dialog_offered = false;
  std::string dialog_failure;
};

// Nothing when `needed` asks for a screen, or when the player was told that there is no game or gave up. Throws a line
// when the run can't go on. `needed` may be null: then no screen can be shown.
std::optional<GameDirectory> resolve_game_directory(const GameDirectoryRequest& request, const GameDirectoryHost& host,
                                                    GameFilesNeeded* needed = nullptr);
// Nothing when the folder can't be played; `problem` then says why.
std::optional<GameDirectory> take_picked_folder(const GameDirectoryHost& host, const std::filesystem::path& folder,
                                                std::string* problem);

// For the player, once the game runs from a folder that was found.
std::string found_install_notice(const platform::game_installs::Candidate& candidate);

bool unattended_environment(std::string_view ci, std::string_view video_drivers);
std::string dialog_location(const std::filesystem::path& folder);  // where a dialog of the system begins

std::filesystem::path preference_file(const std::optional<std::filesystem::path>& named);
// Nobody should have to find a hidden file to be able to play again: a player's own preferences that can't be read get
// another name, and start anew. Where they can't be renamed, another file takes their place.
void set_aside_damaged_preferences();
std::optional<std::string> stored_game_directory(const platform::preferences::Map& preferences);
void remember_game_directory(platform::preferences::Map& preferences, const std::filesystem::path& folder);
std::filesystem::path chosen_mod_directory(const std::filesystem::path& named, bool base_game,
                                           const platform::preferences::Map& preferences);
void remember_mod_directory(platform::preferences::Map& preferences, const std::filesystem::path& folder);

}  // namespace zq::app
