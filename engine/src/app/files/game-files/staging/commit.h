// Commit: puts a checked copy in place, by renaming only, and never over anything.
//
// The state file says "committing" before the first rename and until after the last. Whatever is cut short is finished
// by doing the same again.
#pragma once

#include "app/files/game-files/staging/import-state.h"

namespace zq::app::game_files {

struct CommitResult {
  bool ok = false;
  std::filesystem::path earlier_folder{};  // where the replaced game folder is now
  std::string message{};
};

inline constexpr const char* copy_is_gone_text = "the checked copy is no longer there";

// With the state that the file holds. No copy may be running.
CommitResult commit_import(const GameFilesHooks& hooks, const ImportPaths& paths, ImportMode mode, bool backed_up);
CommitResult commit_state(const GameFilesHooks& hooks, const ImportPaths& paths, ImportState state, ImportMode mode,
                          bool backed_up);

// Ends an import: only its removals stay in the state file.
bool finish_state(const ImportPaths& paths, const ImportState& state, std::string* error);
// From the game folder. Passes over names that lead out of it; goes on after a failure.
bool apply_removals(const ImportPaths& paths, std::span<const std::string> names, std::string* error);

std::filesystem::path checked_copy_of(const ImportPaths& paths, const ImportState& state);
void set_backed_up(const GameFilesHooks& hooks, const std::filesystem::path& folder, bool backed_up);

}  // namespace zq::app::game_files
