// Host paths: how the asset store names, compares and lists the files of the machine it runs on.
#pragma once

#include <filesystem>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq {

std::string host_path_key(const std::filesystem::path& path);  // with "/" in place of "\"
// The same for all ways to name one file, but for letters outside ASCII. Throws what the file system does.
std::string full_path_key(const std::filesystem::path& path);

// A name as the store compares it: lower case, single "/" between its parts, none around them.
std::string normalized_path(std::string_view name);

// False for what links lead to outside of `root`.
bool stays_inside(const std::filesystem::path& root, const std::filesystem::path& candidate);

struct LooseItem {
  std::string name;  // as on disk
  std::filesystem::path path;
  bool directory = false;
  u32 size = 0;
};

// "." and "..", then the folder's entries by name without regard to case; nothing when it is no folder.
std::vector<LooseItem> loose_listing(const std::filesystem::path& folder);

// The entries of several folders as if they were one; of equal names the first folder's entry holds. Files of one
// folder that differ only in case all stay. At the top of a game folder `.backup` is left out.
using Admission = std::function<bool(u64 folder, const LooseItem& item)>;
std::vector<LooseItem> merged_listing(std::span<const std::filesystem::path> folders, bool top,
                                      const Admission& admits);

// The entries of several folders whose normalized name is `name`, sorted. Where the file system tells cases apart,
// there may be some of each kind.
std::vector<std::filesystem::path> entries_named(std::string_view name, std::span<const std::filesystem::path> folders);
// All folders below `root` to which a normalized name leads: `Maps` and `maps` are one folder to the game.
std::vector<std::filesystem::path> folders_named(const std::filesystem::path& root, std::string_view normalized);

inline constexpr std::string_view backup_folder = ".backup";  // at the top of a game folder it is no part of the game
std::string_view first_component(std::string_view normalized);

// The parts between the "/" of a normalized path. None when it is empty.
std::vector<std::string_view> components(std::string_view normalized);

}  // namespace zq
