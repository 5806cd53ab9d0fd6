// Import paths: the folders that an import works with, and how it keeps inside them.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "base/numbers.h"
#include "platform/storage/what-is-there.h"

namespace zq::app::game_files {

struct ImportPaths {
  std::filesystem::path destination;  // the game folder
  std::filesystem::path destination_parent;
  std::filesystem::path data_folder;  // of the program
  std::filesystem::path import_folder;
  std::filesystem::path staging_folder;  // where a copy grows and is checked
  std::filesystem::path state_file;
};
ImportPaths import_paths(const std::filesystem::path& destination, const std::filesystem::path& data_folder);
std::filesystem::path demo_data_folder(const ImportPaths& paths);  // empty without a data folder

std::string old_folder_name(u32 number);  // for a game folder that was replaced, from 1 on

// A file has this ending until all of it is copied.
inline constexpr std::string_view partial_ending = ".part";
bool is_partial(std::string_view name);

i64 seconds_since_1970(std::filesystem::file_time_type time);  // rounded down
std::filesystem::file_time_type file_time_from_seconds(i64 seconds);

using platform::is_folder, platform::is_there;
std::filesystem::path without_last_separator(std::filesystem::path path);

// The way from `base` to `target` leaves `base`, or holds something that is neither a folder nor a file.
bool passes_through_link(const std::filesystem::path& base, const std::filesystem::path& target);

struct FoundName {
  std::filesystem::path path;  // spelled as on the disk, as far as it is there
  bool found = true;
};
FoundName find_without_case(const std::filesystem::path& base, std::string_view name);

}  // namespace zq::app::game_files
