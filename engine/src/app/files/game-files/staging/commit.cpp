/*
 * Puts the staged copy where the game belongs, or carries out removals, as the mode asks.
 * commit_import reads the state and hands it to commit_state, which either swaps whole folders,
 * adds single staged files or only removes names. Both ways of putting in place write the
 * committing phase first, so a repeated call can tell a finished rename from a lost copy.
 * finish_state comes last, because it gives up that record.
 */
#include "app/files/game-files/staging/commit.h"

#include <algorithm>
#include <set>
#include <utility>

#include "app/core/text/text-paths.h"
#include "assets/zip/zip.h"
#include "base/ascii.h"
#include "platform/storage/files.h"

namespace zq::app::game_files {
namespace {

namespace fs = std::filesystem;

// Takes the first number whose name is free, so folders from earlier replacements stay untouched.
fs::path free_old_folder(const ImportPaths& paths) {
  for (u32 number = 1;; ++number) {
    const fs::path folder = paths.destination_parent / old_folder_name(number);
    if (!is_there(folder)) return folder;
  }
}

// Renames the game folder away, then the copy into its place. If the second rename fails, the
// first is undone; earlier_folder stays set only while the old game still lies under its other
// name.
bool swap_folders(const ImportPaths& paths, const fs::path& copy, CommitResult& result) {
  std::error_code error;
  if (is_there(paths.destination)) {
    const fs::path old = free_old_folder(paths);
    error = platform::rename_exclusively(paths.destination, old);
    if (error) return failed(&result.message, error.message());
    result.earlier_folder = old;
  }
  fs::create_directories(paths.destination_parent, error);
  error = platform::rename_exclusively(copy, paths.destination);
  if (error && !result.earlier_folder.empty() &&
      !platform::rename_exclusively(result.earlier_folder, paths.destination)) {
    result.earlier_folder.clear();
  }
  platform::flush_names(paths.destination_parent);
  return !error || failed(&result.message, error.message());
}

bool replace_game_folder(const ImportPaths& paths, ImportState state, CommitResult& result) {
  const ImportPhase before = std::exchange(state.phase, ImportPhase::committing);
  if (!write_import_state(paths.state_file, state, &result.message)) return false;
  if (!swap_folders(paths, checked_copy_of(paths, state), result)) {
    // After a failed swap the state must not go on saying committing, or commit_state could take a
    // missing copy for one that is already in place.
    state.phase = before == ImportPhase::committing ? ImportPhase::checked : before;
    write_import_state(paths.state_file, state);
    return false;
  }
  std::error_code ignored;
  // A moved source leaves the staging folder behind; otherwise the staging folder itself was
  // renamed.
  if (!state.move_source.empty()) fs::remove(paths.staging_folder, ignored);  // if it is empty
  return true;
}

// The slash on both sides keeps to whole components: a removal of "mods/a" covers "Mods/A/x.zip"
// but not "mods/ab".
bool waits_for_removal(const ImportState& state, const std::string& name) {
  const std::string as_folder = base::lower(name) + "/";
  return std::ranges::any_of(state.remove, [&as_folder](const std::string& removed) {
    return removed == whole_game_folder || as_folder.starts_with(base::lower(removed) + "/");
  });
}

// Moves staged files one by one to names that are still free in the game folder, whatever their
// case. After an interruption, those already moved are no longer staged, so a repeat takes up the
// rest.
bool add_staged_files(const ImportPaths& paths, ImportState state, CommitResult& result) {
  state.phase = ImportPhase::committing;
  if (!write_import_state(paths.state_file, state, &result.message)) return false;
  Listing staged = list_source({}, paths.staging_folder, any_depth);
  // Going on with a partial list would lose the files missing from it, since the staging folder is
  // removed at the end.
  if (!staged.complete) return failed(&result.message, staged.error);
  std::ranges::sort(staged.entries, {}, &SourceEntry::name);
  std::error_code error;
  fs::create_directories(paths.destination, error);
  std::set<fs::path> changed_folders;
  for (const SourceEntry& entry : staged.entries) {
    if (!entry.is_file() || is_partial(entry.name) || waits_for_removal(state, entry.name)) continue;
    const FoundName target = find_without_case(paths.destination, entry.name);
    if (target.found || passes_through_link(paths.destination, target.path)) continue;
    fs::create_directories(target.path.parent_path(), error);
    error = platform::rename_exclusively(paths.staging_folder / path_from_utf8(entry.name), target.path);
    if (error) return failed(&result.message, entry.name + ": " + error.message());
    changed_folders.insert(target.path.parent_path());
  }
  for (const fs::path& folder : changed_folders) platform::flush_names(folder);
  // What the loop passed over goes too: partial files, files waiting for removal and those whose
  // name was taken.
  fs::remove_all(paths.staging_folder, error);
  return true;
}

std::error_code remove_name(const fs::path& game_folder, const std::string& name) {
  std::error_code error;
  if (name == whole_game_folder) {
    fs::remove_all(game_folder, error);
    return error;
  }
  // A name that is passed over answers no error, so it doesn't keep the removal from finishing.
  if (!formats::zip::name_is_safe(name)) return {};
  const FoundName target = find_without_case(game_folder, name);
  // Only the parent is checked: if the name itself is a link, remove_all takes the link and not
  // what it points to.
  if (!target.found || passes_through_link(game_folder, target.path.parent_path())) return {};
  fs::remove_all(target.path, error);
  std::error_code not_empty;
  // Clears folders that have become empty, from the inside out. After "mods/a/x.zip" it tries
  // "mods/a", then "mods", and ends at the first that still holds something or at the game folder.
  for (fs::path folder = target.path.parent_path(); folder != game_folder && fs::remove(folder, not_empty);) {
    folder = folder.parent_path();
  }
  return error;
}

}  // namespace

fs::path checked_copy_of(const ImportPaths& paths, const ImportState& state) {
  const bool moved = state.mode == ImportMode::replace && !state.move_source.empty();
  return moved ? path_from_utf8(state.move_source) : paths.staging_folder;
}

void set_backed_up(const GameFilesHooks& hooks, const fs::path& folder, bool backed_up) {
  if (hooks.set_backed_up && is_folder(folder)) hooks.set_backed_up(path_to_utf8(folder), backed_up);
}

bool apply_removals(const ImportPaths& paths, std::span<const std::string> names, std::string* error) {
  bool all = true;
  for (const std::string& name : names) {
    const std::error_code problem = remove_name(paths.destination, name);
    if (problem) all = failed(error, name + ": " + problem.message());
  }
  return all;
}

// Waiting removals are written as a state of their own with mode remove, to be applied later by
// commit_state; without them the state file goes.
bool finish_state(const ImportPaths& paths, const ImportState& state, std::string* error) {
  if (!state.remove.empty()) {
    const ImportState removals{.phase = ImportPhase::checked, .mode = ImportMode::remove, .remove = state.remove};
    return write_import_state(paths.state_file, removals, error);
  }
  std::error_code problem;
  fs::remove(paths.state_file, problem);
  platform::flush_names(paths.import_folder);
  return !problem || failed(error, problem.message());
}

CommitResult commit_state(const GameFilesHooks& hooks, const ImportPaths& paths, ImportState state, ImportMode mode,
                          bool backed_up) {
  CommitResult result;
  state.mode = mode;
  if (mode == ImportMode::remove) {
    result.ok = apply_removals(paths, state.remove, &result.message);
    if (result.ok) finish_state(paths, {}, nullptr);
    return result;
  }
  if (is_folder(checked_copy_of(paths, state))) {
    const auto put_in_place = mode == ImportMode::replace ? replace_game_folder : add_staged_files;
    if (!put_in_place(paths, state, result)) return result;
  } else if (state.phase != ImportPhase::committing || !is_folder(paths.destination)) {  // else it is in place already
    return {.message = copy_is_gone_text};
  }
  set_backed_up(hooks, paths.destination, backed_up);
  result.ok = finish_state(paths, state, &result.message);
  return result;
}

CommitResult commit_import(const GameFilesHooks& hooks, const ImportPaths& paths, ImportMode mode, bool backed_up) {
  std::string error;
  const std::optional<ImportState> state = read_import_state(paths.state_file, &error);
  if (!error.empty()) return {.message = error};
  // Without a state the phase is taken as checked, so a missing copy is reported and not mistaken
  // for a finished one.
  return commit_state(hooks, paths, state.value_or(ImportState{ImportPhase::checked}), mode, backed_up);
}

}  // namespace zq::app::game_files
