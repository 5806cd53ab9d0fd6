// Found mods: the folders of "mods" in a listing that hold a profile.
#pragma once

#include "app/files/game-files/source/source-listing.h"

namespace zq::app::game_files {

struct ModFound {
  std::string place;   // its key, "mods/" and its folder in small letters; empty when the source itself is the mod
  std::string folder;  // the name that its profile asks for, safe as that of a folder
  std::string title;
  std::vector<std::string> problems;
};

struct ModFolder {
  std::string key;
  bool online_only = false;  // its profile: reading it would download it
};
std::vector<ModFolder> mod_folders_of(std::span<const SourceEntry> entries);

ModFound read_mod(const std::filesystem::path& path, std::string place, std::string_view folder_name, bool online_only);
// All of a listing of `top`, in its order.
std::vector<ModFound> read_mods(const std::filesystem::path& top, std::span<const SourceEntry> entries);
std::vector<std::string> places_of(std::span<const ModFound> mods);

std::string mod_folder_component(std::string_view name);

}  // namespace zq::app::game_files
