/*
 * Looks after the files in the staging folder: it measures them, clears out leftovers, flushes
 * their names to the disk and moves files by means of hard links. A move starts with begin_move
 * while staging is filled and ends with finish_moves, which may only run once the game folder
 * holds the files.
 */
#include "app/files/game-files/staging/staging-folder.h"

#include <ranges>

#include "app/core/text/text-paths.h"
#include "platform/storage/files.h"

namespace zq::app::game_files {

namespace fs = std::filesystem;

u64 staged_bytes(const fs::path& folder) {
  u64 bytes = 0;
  for (const SourceEntry& entry : list_source({}, folder, any_depth).entries) {
    if (!is_partial(last_component(entry.name))) bytes += entry.size;
  }
  return bytes;
}

void tidy_staging(const fs::path& folder, const std::unordered_set<std::string>& planned) {
  // The list is complete before the first removal, so deleting doesn't disturb the walk.
  const std::vector<SourceEntry> entries = list_source({}, folder, any_depth).entries;
  // Backwards, so that a folder comes after what is in it. It goes only when it is empty.
  for (const SourceEntry& entry : std::views::reverse(entries)) {
    // Folders never pass this test. One that still holds a kept file survives because fs::remove
    // refuses it, and that error is ignored.
    if (entry.is_file() && !is_partial(entry.name) && planned.contains(entry.name)) continue;
    std::error_code ignored;
    fs::remove(folder / path_from_utf8(entry.name), ignored);
  }
}

void flush_staging(const fs::path& folder) {
  for (const SourceEntry& entry : list_source({}, folder, any_depth).entries) {
    if (entry.folder) platform::flush_names(folder / path_from_utf8(entry.name));
  }
  // The listing holds only what is inside the folder, so its own names need this extra call.
  platform::flush_names(folder);
}

bool begin_move(const fs::path& source, const fs::path& staged) {
  std::error_code error;
  // A hard link can't be created over an existing name. If this removal fails, the link fails too
  // and reports it.
  fs::remove(staged, error);  // an outdated one
  fs::create_hard_link(source, staged, error);
  return !error;
}

void finish_moves(const ImportPaths& paths, const ImportPlan& plan) {
  if (!plan.move_files || plan.move_source) return;
  for (const PlannedFile& file : plan.files) {
    const fs::path source = source_path_of(plan, file), placed = find_without_case(paths.destination, file.target).path;
    std::error_code error;
    // The source goes only if both paths lead to the same file under different names. A file that
    // was copied isn't equivalent, so its source stays; if both paths resolve to one place,
    // removing it would lose the only name.
    const bool two_names = fs::equivalent(source, placed, error) &&
                           fs::weakly_canonical(source, error) != fs::weakly_canonical(placed, error) && !error;
    if (two_names) fs::remove(source, error);
  }
}

}  // namespace zq::app::game_files
