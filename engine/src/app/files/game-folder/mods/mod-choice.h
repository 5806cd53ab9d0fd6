// The mod of a run: a folder whose files lie over the game's, and the profile that says what it changes.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "data/mods/mod-resolver.h"
#include "platform/storage/preferences.h"

namespace zq::app {

struct ModChoice {
  std::filesystem::path mod_folder{};    // empty for none
  std::filesystem::path profile_file{};  // played instead of the folder's own
  bool accept_unimplemented_hacks = false;
  const platform::preferences::Map* preferences = nullptr;  // for parameters that follow them; not owned
};

// Lines are in UTF-8, for players. With errors the profile can't be used.
struct FolderProfile {
  std::shared_ptr<const data::mod_profile::ModProfile> profile;  // none: the game's own rules
  std::vector<std::string> errors, warnings;
};

// The folder's "zqmod.yaml". `message` says what is wrong when the folder can't be listed or has several.
std::optional<std::filesystem::path> find_mod_profile(const std::filesystem::path& folder, std::string& message);
data::mod_profile::ResolveResult load_mod_profile(const std::filesystem::path& file,
                                                  const data::mod_profile::ResolveOptions& options);

// Of folders that lie over each other, the game's own last.
FolderProfile resolve_folder_profile(const std::vector<std::filesystem::path>& folders, const ModChoice& choice);

// The text of that profile with the settings of this run, to be resolved again with other options.
std::optional<data::mod_profile::ProfileSource> folder_profile_source(const std::vector<std::filesystem::path>& folders,
                                                                      const ModChoice& choice);

// What speaks against a folder that the player picked as a mod.
struct PickedFolderCheck {
  std::string problem;               // for the player; empty when the folder can be played
  std::vector<std::string> details;  // for the log
  bool folder_only = false;          // no profile: its files just lie over the game's
  std::string overrides_id;          // the key of the player's own settings for this mod
};
PickedFolderCheck check_picked_mod_folder(const std::filesystem::path& picked, const std::filesystem::path& game_folder,
                                          const ModChoice& choice);

std::string folder_overrides_id(const std::filesystem::path& folder);  // for a folder without a profile
std::vector<std::filesystem::path> list_mods_in(const std::filesystem::path& folder);
std::vector<std::filesystem::path> list_mod_folders(const std::filesystem::path& game_folder);

}  // namespace zq::app
