// The mod of a run: a folder whose files lie over the game's, and the profile that says what it changes.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "data/mods/mod-resolver.h"

namespace zq::app {

struct ModChoice {
  std::filesystem::path mod_folder{};    // empty for none
  std::filesystem::path profile_file{};  // played instead of the folder's own
  bool accept_unimplemented_hacks = false;
};

// Lines are in UTF-8, for players. With errors the profile can't be used.
struct FolderProfile {
  std::shared_ptr<const data::mod_profile::ModProfile> profile;  // none: the game's own rules
  std::vector<std::string> errors, warnings;
};

// The folder's "zqmod.yaml". `message` says what is wrong when the folder can't be listed or has several.
std::optional<std::filesystem::path> find_mod_profile(const std::filesystem::path& folder, std::string& message);
data::mod_profile::ResolveResult load_mod_profile(const std::filesystem::path& file, bool accept_unimplemented_hacks,
                                                  const data::mod_profile::Settings& settings);

// Of folders that lie over each other, the game's own last.
FolderProfile resolve_folder_profile(const std::vector<std::filesystem::path>& folders, const ModChoice& choice);

std::string folder_overrides_id(const std::filesystem::path& folder);  // for a folder without a profile
std::vector<std::filesystem::path> list_mods_in(const std::filesystem::path& folder);
std::vector<std::filesystem::path> list_mod_folders(const std::filesystem::path& game_folder);

}  // namespace zq::app
