/*
 * Finds game files that lie beside the place of the game folder and renames them into it.
 * find_copied_files looks through the parent folder and answers with a kind; adopt_copied_files
 * acts on that answer by renaming one folder or gathering loose archives. The disk may change
 * between the two calls, so the second checks names and targets again.
 */
#include "app/files/game-files/staging/copied-by-hand.h"

#include <algorithm>

#include "app/core/text/text-paths.h"
#include "app/files/game-files/staging/import-state.h"
#include "assets/zip/zip.h"
#include "platform/storage/files.h"

namespace zq::app::game_files {
namespace {

namespace fs = std::filesystem;
using Kind = CopiedFiles::Kind;

bool holds_game(const fs::path& folder) {
  return std::ranges::any_of(list_source({}, folder, 0).entries, [](const SourceEntry& entry) {
    return entry.is_file() && marks_game(entry.name, entry.size);
  });
}

// A name with a slash could reach beyond the parent folder's own entries.
bool single_name(const std::string& name) { return !name.empty() && name.find('/') == std::string::npos; }

bool adopt_folder(const ImportPaths& paths, const std::string& name, std::string* error) {
  if (!single_name(name) || is_there(paths.destination)) return failed(error, "the folder cannot be put in place");
  const auto problem = platform::rename_exclusively(paths.destination_parent / path_from_utf8(name), paths.destination);
  return !problem || failed(error, problem.message());
}

bool gather_archives(const ImportPaths& paths, std::span<const std::string> names, std::string* error) {
  std::error_code problem;
  fs::create_directories(paths.destination, problem);
  if (problem) return failed(error, problem.message());
  for (const std::string& name : names) {
    if (!single_name(name) || !is_archive_name(name) || !formats::zip::name_is_safe(name)) continue;
    const FoundName target = find_without_case(paths.destination, name);
    // An archive whose name is taken, in whatever case, stays where it is and is no failure.
    if (target.found) continue;
    problem = platform::rename_exclusively(paths.destination_parent / path_from_utf8(name), target.path);
    if (problem) return failed(error, name + ": " + problem.message());
  }
  return true;
}

}  // namespace

CopiedFiles find_copied_files(const ImportPaths& paths) {
  if (is_folder(paths.destination)) return {Kind::in_place};
  std::vector<std::pair<bool, std::string>> folders;  // those that were replaced once come last
  std::vector<std::string> archives;
  for (const SourceEntry& entry : list_source({}, paths.destination_parent, 0).entries) {
    if (entry.name.starts_with('.')) continue;
    if (entry.is_file() && is_archive_name(entry.name)) archives.push_back(entry.name);
    if (entry.folder && holds_game(paths.destination_parent / path_from_utf8(entry.name))) {
      // False sorts before true, so the smallest pair is an ordinary folder if there is one.
      // "Games" wins over "Brunmark (old)", though B comes before G.
      folders.emplace_back(entry.name.starts_with(old_folder_name(1)), entry.name);
    }
  }
  // A folder that holds a game goes before loose archives, which are not reported then.
  if (!folders.empty()) return {Kind::misnamed, std::ranges::min(folders).second};
  std::ranges::sort(archives);
  return {archives.empty() ? Kind::nothing : Kind::loose, {}, archives};
}

bool adopt_copied_files(const ImportPaths& paths, const CopiedFiles& files, std::string* error) {
  if (error) error->clear();
  if (files.kind == Kind::misnamed) return adopt_folder(paths, files.folder, error);
  if (files.kind == Kind::loose) return gather_archives(paths, files.archives, error);
  // Nothing to rename for the other kinds; the answer is whether a game folder exists.
  return is_folder(paths.destination);
}

}  // namespace zq::app::game_files
