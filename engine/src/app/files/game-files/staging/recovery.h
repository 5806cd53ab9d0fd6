// Changes that wait: files that the game is played from change only at the next start, before anything opens them.
#pragma once

#include "app/files/game-files/staging/import-state.h"

namespace zq::app::game_files {

struct RecoveryResult {
  enum class Kind : u8 { nothing_waited, interrupted_commit, waiting_change, unfinished_copy, unreadable_state };
  Kind kind = Kind::nothing_waited;
  std::optional<ImportState> state;
  u64 staged_bytes = 0;  // of an unfinished copy
  bool ok = false;       // of a commit or a change
  std::filesystem::path earlier_folder;
  std::string message, read_error;
};

// Carries out what waits or was cut short. What fails is only told.
RecoveryResult recover_import(const GameFilesHooks& hooks, const ImportPaths& paths, bool backed_up);

// None of these may be called while a copy runs.
bool schedule_removal(const ImportPaths& paths, std::span<const std::string> names, std::string* error = nullptr);
bool schedule_replacement(const ImportPaths& paths, std::string* error = nullptr);  // by the checked copy
bool cancel_scheduled(const ImportPaths& paths, std::string* error = nullptr);
bool discard_import(const ImportPaths& paths, std::string* error = nullptr);  // removals go on waiting

bool remove_folder_now(const std::filesystem::path& folder, std::string* error = nullptr);
void apply_backup_setting(const GameFilesHooks& hooks, const ImportPaths& paths, bool backed_up);

}  // namespace zq::app::game_files
