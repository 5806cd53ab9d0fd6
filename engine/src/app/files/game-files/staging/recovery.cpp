/*
 * Settles at the start what an earlier session left in the state file, and lets the running
 * program schedule, cancel or discard such changes. The scheduling functions only edit the state
 * file; recover_import later reads it, applies the removals first and then commits a copy that was
 * checked or half put in place. Each function reads the state afresh, so the file is the only
 * thing they share, and an unreadable one makes scheduling and cancelling fail instead of being
 * overwritten.
 */
#include "app/files/game-files/staging/recovery.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "app/files/game-files/staging/commit.h"
#include "app/files/game-files/staging/staging-folder.h"
#include "base/ascii.h"

namespace zq::app::game_files {

namespace fs = std::filesystem;

// The kind tells what was found, and ok tells whether it worked. ok stays false for an unfinished
// copy and an unreadable state as well, so it means something only together with the kind.
RecoveryResult recover_import(const GameFilesHooks& hooks, const ImportPaths& paths, bool backed_up) {
  using Kind = RecoveryResult::Kind;
  RecoveryResult result;
  result.state = read_import_state(paths.state_file, &result.read_error);
  if (!result.state) {
    if (!result.read_error.empty()) result.kind = Kind::unreadable_state;
    return result;
  }
  ImportState& state = *result.state;
  // Removals are tried once: left in the file, they would also hit files that the player brings in later.
  if (state.mode == ImportMode::remove) {
    result.kind = Kind::waiting_change;
    result.ok = apply_removals(paths, state.remove, &result.message);
    finish_state(paths, {}, nullptr);
    return result;
  }
  if (!state.remove.empty()) {
    // The exchange empties the list in the state while the names are handed over, so the write
    // below saves a state without them before any commit begins. The outcome of these removals
    // isn't reported.
    apply_removals(paths, std::exchange(state.remove, {}), nullptr);
    write_import_state(paths.state_file, state);
  }
  if (state.phase == ImportPhase::copying) {
    result.kind = Kind::unfinished_copy;
    result.staged_bytes = staged_bytes(paths.staging_folder);
    return result;
  }
  result.kind = state.phase == ImportPhase::checked ? Kind::waiting_change : Kind::interrupted_commit;
  CommitResult commit = commit_state(hooks, paths, state, state.mode, backed_up);
  // With its copy gone the commit could not succeed at a later start either, so the state is ended
  // here. The text has to be compared before the message is moved out below.
  if (commit.message == copy_is_gone_text) finish_state(paths, {}, nullptr);
  result.ok = commit.ok;
  result.earlier_folder = std::move(commit.earlier_folder);
  result.message = std::move(commit.message);
  return result;
}

// The names join whatever import is on record; with no state file, a state is made that holds
// nothing but removals.
bool schedule_removal(const ImportPaths& paths, std::span<const std::string> names, std::string* error) {
  std::string unread;
  ImportState state =
      read_import_state(paths.state_file, &unread).value_or(ImportState{ImportPhase::checked, ImportMode::remove});
  if (!unread.empty()) return failed(error, unread);
  if (state.replacement_waits()) return failed(error, replacement_waits_text);
  std::unordered_set<std::string> listed;
  for (const std::string& name : state.remove) listed.insert(base::lower(name));
  for (const std::string& name : names) {
    // Names are compared in lower case but kept as given: with "Maps" waiting, a request for
    // "maps" and "saves" leaves "Maps" and "saves".
    if (!name.empty() && listed.insert(base::lower(name)).second) state.remove.push_back(name);
  }
  // Removing the whole folder covers every other name, so the list shrinks to that one entry.
  if (const std::string all{whole_game_folder}; listed.contains(all)) state.remove = {all};
  return write_import_state(paths.state_file, state, error);
}

bool schedule_replacement(const ImportPaths& paths, std::string* error) {
  std::string unread;
  std::optional<ImportState> state = read_import_state(paths.state_file, &unread);
  // A state that can't be read arrives here as no state, and its own error is then preferred to
  // the general text.
  if (!state || state->mode != ImportMode::replace || !is_folder(checked_copy_of(paths, *state))) {
    return failed(error, unread.empty() ? "no checked copy waits" : unread);
  }
  state->phase = ImportPhase::checked;
  return write_import_state(paths.state_file, *state, error);
}

bool cancel_scheduled(const ImportPaths& paths, std::string* error) {
  std::string unread;
  std::optional<ImportState> state = read_import_state(paths.state_file, &unread);
  // Nothing on record means nothing to cancel, which counts as success.
  if (!state) return unread.empty() || failed(error, unread);
  if (state->mode == ImportMode::remove) return finish_state(paths, {}, error);
  if (state->replacement_waits()) return discard_import(paths, error);
  // What remains is an import with removals attached to it. Only the removals are dropped, and the
  // import keeps its phase.
  if (state->remove.empty()) return true;
  state->remove.clear();
  return write_import_state(paths.state_file, *state, error);
}

bool discard_import(const ImportPaths& paths, std::string* error) {
  // An unreadable state becomes the default one, whose phase is copying, so discarding still works
  // and goes straight on to the folder.
  ImportState state = read_import_state(paths.state_file).value_or(ImportState{});
  // Half of a checked copy must not be put in place by the next start.
  if (state.mode != ImportMode::remove && std::exchange(state.phase, ImportPhase::copying) != ImportPhase::copying &&
      !write_import_state(paths.state_file, state) && !finish_state(paths, {}, error)) {
    // Reached when the phase could neither be set back nor the state ended. The staging folder is
    // still untouched, so what the file says about it remains true.
    return false;
  }
  std::error_code problem;
  // A folder that doesn't exist is no error for remove_all, so discarding twice does no harm.
  fs::remove_all(paths.staging_folder, problem);
  return problem ? failed(error, problem.message()) : finish_state(paths, state, error);
}

bool remove_folder_now(const fs::path& folder, std::string* error) {
  if (error) error->clear();
  // Refuses an empty path and a root such as "/", which have no last component. A path that ends
  // in a separator is refused too.
  if (!folder.has_filename()) return failed(error, "no folder to remove");
  std::error_code problem;
  fs::remove_all(folder, problem);
  return !problem || failed(error, problem.message());
}

void apply_backup_setting(const GameFilesHooks& hooks, const ImportPaths& paths, bool backed_up) {
  for (const fs::path& folder : {paths.destination, paths.staging_folder, demo_data_folder(paths)}) {
    set_backed_up(hooks, folder, backed_up);
  }
}

}  // namespace zq::app::game_files
