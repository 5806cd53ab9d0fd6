// Application folders: where this user's files of the program lie.
#pragma once

#include <filesystem>
#include <optional>
#include <string_view>

namespace zq::platform::preferences {

// The program's name among all programs of a machine.
inline constexpr char application_identifier[] = "net.halvek.zaqmire";
inline constexpr char default_file_name[] = "preferences.conf";

// Names the data folder and the player's own folder; an empty name restores the default. Both are refused,
// with an std::invalid_argument, when one is no single path component. Call it before other threads run.
void set_application_folders(std::string_view data_folder, std::string_view user_folder);

// These throw when the system knows no such folder.
std::filesystem::path data_directory();  // preferences, logs, game files
std::filesystem::path default_file();    // the preferences file
std::filesystem::path data_home();       // the folder that holds the data folders of all programs
std::filesystem::path documents_directory();
std::filesystem::path default_user_folder();  // the player's own, below the documents

// Where each system wants the data folder, below a base folder of its own.
std::filesystem::path windows_data_directory(const std::filesystem::path& base);
// Gives a folder of an earlier release its present name.
std::filesystem::path apple_data_directory(const std::filesystem::path& base);
std::filesystem::path freedesktop_data_directory(const std::filesystem::path& base);

// The documents folder that the text of a "user-dirs.dirs" file names.
std::optional<std::filesystem::path> xdg_documents_directory(std::string_view text, const std::filesystem::path& home);

}  // namespace zq::platform::preferences
