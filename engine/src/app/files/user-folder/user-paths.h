// The player's folder: where it lies, which folders it has, and how files get free names in them.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/storage/preferences.h"

namespace zq::app {

struct UserFolderChoice {
  std::optional<std::filesystem::path> named;              // on the command line
  std::optional<std::filesystem::path> named_preferences;  // the preferences file, when the command line names one
  std::filesystem::path preferences_file;                  // the one in use
};

// Creates nothing. `problem` says why the folder isn't in the player's documents, when it should be.
std::filesystem::path own_user_folder(const UserFolderChoice& choice, const platform::preferences::Map& preferences,
                                      std::string& problem);

inline std::filesystem::path absolute_or_same(const std::filesystem::path& path) {
  std::error_code error;
  std::filesystem::path absolute = std::filesystem::absolute(path, error);
  return error ? path : absolute;
}
std::filesystem::path plain_folder(const std::filesystem::path& path);  // normal, without a separator at its end

// Each kind of file has a folder for every mod; `mod` is empty for the game itself.
std::string mod_subfolder_name(std::string_view mod);
std::filesystem::path saves_folder(const std::filesystem::path& user_folder, std::string_view mod);
std::filesystem::path screenshots_folder(const std::filesystem::path& user_folder, std::string_view mod);
std::filesystem::path films_folder(const std::filesystem::path& user_folder, std::string_view mod);
std::filesystem::path recordings_folder(const std::filesystem::path& user_folder, std::string_view mod);
std::filesystem::path recording_file(const std::filesystem::path& chosen, const std::filesystem::path& user_folder,
                                     std::string_view mod, std::string_view name);

// The game writes pictures to "screenshots" and films to "MOVIE001" and so on; the mod's folders take them instead.
std::filesystem::path place_capture_path(const std::filesystem::path& path, const std::filesystem::path& user_folder,
                                         std::string_view mod);

bool holds_a_file(const std::filesystem::path& folder);  // not counting those of folders in it
std::optional<std::filesystem::path> entry_without_case(const std::filesystem::path& folder, std::string_view name);

std::string upper_name(std::string_view name);  // the form of names that are taken
// "GAME.SAV", "GAME (2).SAV"... until one isn't `taken`.
std::string free_file_name(std::string_view name, const std::vector<std::string>& taken);

}  // namespace zq::app
