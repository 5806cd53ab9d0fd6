/*
 * Finds the mods in a source's listing and reads their profiles for folder names, titles and
 * problems. read_mods has mod_folders_of pick the folders from the listing alone, then goes to the
 * disk for each through read_mod. places_of returns the keys in the same order, so an index into
 * one list fits the other.
 */
#include "app/files/game-files/source/found-mods.h"

#include <algorithm>

#include "app/files/game-files/game-parts.h"
#include "app/files/game-files/staging/import-paths.h"
#include "app/files/game-folder/mods/mod-choice.h"

namespace zq::app::game_files {

std::vector<ModFolder> mod_folders_of(std::span<const SourceEntry> entries) {
  std::vector<ModFolder> folders;
  for (const SourceEntry& entry : entries) {
    if (!entry.is_file() || !is_mod_profile(last_component(entry.name))) continue;
    // Exactly three components, a profile directly in a mod's folder; one that lies deeper doesn't
    // make a mod.
    if (components_of(entry.name).size() != 3 || left_out(entry.name, entry.size, true)) continue;
    std::string key = mod_key_of(entry.name);
    // A folder counts once, under its first profile, and the listing's order is kept.
    if (key.empty() || std::ranges::find(folders, key, &ModFolder::key) != folders.end()) continue;
    folders.push_back({std::move(key), entry.online_only});
  }
  return folders;
}

ModFound read_mod(const std::filesystem::path& path, std::string place, std::string_view folder_name,
                  bool online_only) {
  // The folder's name stands in for both folder and title until a profile gives better ones, and
  // remains when the profile is online only or can't be resolved.
  ModFound mod{std::move(place), mod_folder_component(folder_name), std::string{folder_name}, {}};
  if (online_only) return mod;
  FolderProfile resolved = resolve_folder_profile({path}, {});
  mod.problems = std::move(resolved.errors);
  if (resolved.profile) {
    mod.folder = mod_folder_component(resolved.profile->id);
    if (!resolved.profile->name.empty()) mod.title = resolved.profile->name;
  }
  return mod;
}

std::vector<ModFound> read_mods(const std::filesystem::path& top, std::span<const SourceEntry> entries) {
  std::vector<ModFound> mods;
  for (const ModFolder& folder : mod_folders_of(entries)) {
    // The key is in small letters, so the real folder must be found without regard to case.
    mods.push_back(
        read_mod(find_without_case(top, folder.key).path, folder.key, last_component(folder.key), folder.online_only));
  }
  return mods;
}

std::vector<std::string> places_of(std::span<const ModFound> mods) {
  std::vector<std::string> places;
  for (const ModFound& mod : mods) places.push_back(mod.place);
  return places;
}

std::string mod_folder_component(std::string_view name) {
  // Also catches "." and "..", which would lead out of the mod's own folder.
  if (name.empty() || name.starts_with('.')) return "mod";
  std::string safe{name};
  // "a/b:c" becomes "a-b-c". The cast keeps bytes above 127, as in UTF-8 names, from counting as
  // negative and being replaced.
  std::ranges::replace_if(
      safe, [](char c) { return static_cast<u8>(c) < 32 || c == ':' || c == '/' || c == '\\'; }, '-');
  return safe;
}

}  // namespace zq::app::game_files
