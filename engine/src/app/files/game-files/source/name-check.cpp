/*
 * Tells where the game lies from shallow listings, without walking the whole folder. check_names
 * goes from the surest sign to the weakest: the game folder itself, archives or a mod's profile at
 * the top, a game one or two levels down, and last any other mark at the top. The first that fits
 * decides, so the order of these steps is part of the result.
 */
#include "app/files/game-files/source/name-check.h"

#include <algorithm>

#include "app/core/text/text-paths.h"
#include "app/files/game-files/game-parts.h"

namespace zq::app::game_files {
namespace {

namespace fs = std::filesystem;
using Entries = std::span<const SourceEntry>;
using Verdict = NameCheck::Verdict;

// Asks the file system, so two spellings of one folder are the same. A folder that is missing or
// can't be examined gives false.
bool same_folder(const fs::path& a, const fs::path& b) {
  std::error_code error;
  return !a.empty() && !b.empty() && fs::equivalent(a, b, error);
}

// Directly inside the folder that `prefix` names, with its last "/".
bool marks_game_below(Entries entries, std::string_view prefix) {
  return std::ranges::any_of(entries, [prefix](const SourceEntry& entry) {
    if (!entry.is_file() || !entry.name.starts_with(prefix)) return false;
    const std::string_view own = std::string_view{entry.name}.substr(prefix.size());
    return !own.empty() && own.find('/') == own.npos && marks_game(own, entry.size_known ? entry.size : 0);
  });
}

// Links and hidden folders are passed over, and sorting keeps the offered folders in the same
// order on each run.
std::vector<std::string> folders_at_top(Entries entries) {
  std::vector<std::string> names;
  for (const SourceEntry& entry : entries) {
    const bool at_top = !entry.name.empty() && entry.name.find('/') == std::string::npos;
    if (entry.folder && !entry.link && at_top && !is_hidden(entry.name)) names.push_back(entry.name);
  }
  std::ranges::sort(names);
  return names;
}

// Those one level down; only without any, those two levels down.
std::vector<std::string> game_folders_below(const GameFilesHooks& hooks, const fs::path& folder, Entries top) {
  // A listing of depth 1 holds a folder's entries and those of its direct subfolders, enough to
  // judge both levels at once. A folder that can't be listed is skipped rather than failing the
  // check. After the first hit one level down, deeper ones are no longer collected, as they would
  // be dropped anyway.
  std::vector<std::string> first_level, second_level;
  for (const std::string& name : folders_at_top(top)) {
    const Listing inside = list_source(hooks, folder / path_from_utf8(name), 1);
    if (!inside.complete) continue;
    if (marks_game_below(inside.entries, "")) first_level.push_back(name);
    if (!first_level.empty()) continue;
    for (const std::string& inner : folders_at_top(inside.entries)) {
      if (marks_game_below(inside.entries, inner + "/")) second_level.push_back(name + "/" + inner);
    }
  }
  return first_level.empty() ? second_level : first_level;
}

}  // namespace

NameCheck check_names(const GameFilesHooks& hooks, const ImportPaths& paths, const fs::path& chosen) {
  // With its last separator, "games/mine/" would have "games/mine" as its parent path, and the
  // test for `beside` would compare the wrong folder.
  const fs::path folder = without_last_separator(chosen);
  if (same_folder(folder, paths.destination)) return {Verdict::game_folder};
  const Listing top = list_source(hooks, folder, 0);
  // The verdict stays at no_game here, so a caller has to look at `error` first.
  if (!top.complete) return {.error = top.error};

  // A link is not its folder: moved into place, it would leave the files where they are.
  std::error_code error;
  const bool beside = same_folder(folder.parent_path(), paths.destination_parent) && !fs::is_symlink(folder, error);
  const Verdict here = beside ? Verdict::beside : Verdict::here;
  const auto profile = [](const SourceEntry& entry) { return entry.is_file() && is_mod_profile(entry.name); };
  if (holds_archives_at_top(top.entries) || std::ranges::any_of(top.entries, profile)) return {here};

  // The full game below is better than the demo's installer at the top.
  std::vector<std::string> below = game_folders_below(hooks, folder, top.entries);
  if (!below.empty()) return {Verdict::below, std::move(below)};
  return {marks_game_below(top.entries, "") ? here : Verdict::no_game};
}

}  // namespace zq::app::game_files
