/*
 * Sums up the game folder part by part and lists the files of a single part. Both public functions
 * take the same steps: they list the folder at any depth, sort the entries by name, find out
 * whether archives lie at the top and where the mods are, and let part_of place each file. Keep
 * these steps alike in both, or a file counted under one part could be listed under another.
 * Folders that earlier imports set aside are looked up beside the game folder.
 */
#include "app/files/game-files/source/installed-summary.h"

#include <algorithm>

#include "app/core/text/text-paths.h"

namespace zq::app::game_files {
namespace {

namespace fs = std::filesystem;

constexpr std::size_t most_names = 8;

// Takes the first name itself, or that name, a space and a number that doesn't start with 0: with
// "Old" as the first name, "Old 2" and "Old 13" pass, while "Old ", "Old 02" and "Old 2b" don't.
bool is_old_folder_name(std::string_view name) {
  const std::string first = old_folder_name(1);
  if (name == first) return true;
  if (!name.starts_with(first + " ")) return false;
  const std::string_view number = name.substr(first.size() + 1);
  return !number.empty() && number[0] != '0' && number.find_first_not_of("0123456789") == number.npos;
}

// Passes empty hooks, so this walks the file system itself even where the app has a list_folder
// hook. A link isn't marked as a folder and so stays out. The sort goes by text: a name ending in
// " 10" comes before one ending in " 2".
std::vector<fs::path> old_folders_in(const fs::path& parent) {
  std::vector<fs::path> folders;
  for (const SourceEntry& entry : list_source({}, parent, 0).entries) {
    if (entry.folder && is_old_folder_name(entry.name)) folders.push_back(parent / path_from_utf8(entry.name));
  }
  std::ranges::sort(folders);
  return folders;
}

std::optional<std::string> place_of_mod(std::span<const ModFound> mods, std::string_view name) {
  // Two copies of a mod ask for the same name, so the folder that it really has comes first.
  auto mod = std::ranges::find_if(mods, [name](const ModFound& one) { return last_component(one.place) == name; });
  if (mod == mods.end()) mod = std::ranges::find(mods, name, &ModFound::folder);
  return mod == mods.end() ? std::nullopt : std::optional{mod->place};
}

}  // namespace

// A file of unknown size counts as a file but adds no bytes, and clears sizes_known for good: from
// then on `bytes` is a lower bound.
void add_to_part(PartSummaries& parts, Part part, const SourceEntry& file) {
  PartSummary& summary = parts[index_of(part)];
  const std::string_view name = last_component(file.name);
  ++summary.files;
  if (file.size_known) summary.bytes += file.size;
  summary.sizes_known &= file.size_known;
  if (summary.names.size() < most_names) summary.names.emplace_back(name);
  if (part == Part::music && is_music_track(name)) ++summary.tracks;
}

InstalledSummary summarize_installed(const GameFilesHooks& hooks, const ImportPaths& paths) {
  InstalledSummary summary;
  summary.present = is_folder(paths.destination);
  if (summary.present) summary.entries = list_source(hooks, paths.destination, any_depth).entries;
  // Sorted before the parts are filled, so the few names that each part keeps are its first by
  // name, not whichever the system listed first.
  std::ranges::sort(summary.entries, {}, &SourceEntry::name);
  const bool archives = holds_archives_at_top(summary.entries);
  summary.mods = read_mods(paths.destination, summary.entries);
  const std::vector<std::string> mod_keys = places_of(summary.mods);
  for (const SourceEntry& entry : summary.entries) {
    if (!entry.is_file()) continue;
    if (entry.size_known) summary.bytes += entry.size;
    add_to_part(summary.parts, part_of(entry.name, entry.size, archives, mod_keys), entry);
  }
  summary.demo_only = !archives && summary.parts[index_of(Part::demo)].present();
  // A missing folder counts as 0 bytes, so there is no leftover then.
  summary.demo_bytes = folder_bytes(demo_data_folder(paths));
  summary.demo_leftover = archives && summary.demo_bytes != 0;
  summary.old_folders = old_folders_in(paths.destination_parent);
  for (const fs::path& folder : summary.old_folders) summary.old_bytes += folder_bytes(folder);
  return summary;
}

std::vector<std::string> part_files(const GameFilesHooks& hooks, const ImportPaths& paths, Part part,
                                    std::string_view mod) {
  if (!is_folder(paths.destination)) return {};
  std::vector<SourceEntry> entries = list_source(hooks, paths.destination, any_depth).entries;
  std::ranges::sort(entries, {}, &SourceEntry::name);
  const bool archives = holds_archives_at_top(entries);
  const std::vector<ModFound> mods = read_mods(paths.destination, entries);
  std::vector<std::string> mod_keys = places_of(mods);
  if (part == Part::mods && !mod.empty()) {
    const auto place = place_of_mod(mods, mod);
    if (!place) return {};
    // With one place left as key, files of the other mods no longer match as mods.
    mod_keys = {*place};
  }
  std::vector<std::string> names;
  for (SourceEntry& entry : entries) {
    if (entry.is_file() && part_of(entry.name, entry.size, archives, mod_keys) == part) {
      names.push_back(std::move(entry.name));
    }
  }
  return names;
}

}  // namespace zq::app::game_files
