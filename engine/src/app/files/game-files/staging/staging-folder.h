// Staging folder: the copy that grows beside the game. It holds nothing that isn't also at its source, so it can be
// thrown away at any time.
#pragma once

#include <unordered_set>

#include "app/files/game-files/source/import-plan.h"

namespace zq::app::game_files {

u64 staged_bytes(const std::filesystem::path& folder);  // of its finished files

// Removes all but the finished files that `planned` names. One that is spelled otherwise goes too: beside its new copy
// it would be a second name for the same file of the game.
void tidy_staging(const std::filesystem::path& folder, const std::unordered_set<std::string>& planned);

// Returns when the names of all its files would outlast a loss of power.
void flush_staging(const std::filesystem::path& folder);

// Files that may be moved take two steps. The first gives the file a second name in the staging folder, and fails where
// the file system can't do that. The second takes the first name from all files that the game folder now holds.
bool begin_move(const std::filesystem::path& source, const std::filesystem::path& staged);
void finish_moves(const ImportPaths& paths, const ImportPlan& plan);

}  // namespace zq::app::game_files
