/*
 * Works out whether the disk has room for what an import has still to write. space_need adds the
 * switched-on files that staged_matches doesn't find staged, the margin and the demo archive, then
 * compares the sum with free_space_at.
 */
#include "app/files/game-files/source/space-need.h"

#include <algorithm>

#include "app/core/text/text-paths.h"
#include "assets/demo-release.h"

namespace zq::app::game_files {
namespace {

namespace fs = std::filesystem;

// Where the size can't be read, file_size gives the largest value, which doesn't match, so the
// archive counts in full.
u64 bytes_to_unpack(const ImportPaths& paths, const ImportPlan& plan) {
  if (!plan.demo) return 0;
  const DemoRelease& release = demo_1997();
  std::error_code error;
  const bool unpacked = !paths.data_folder.empty() &&
                        fs::file_size(demo_data_folder(paths) / release.archive_name, error) == release.archive_size;
  return unpacked ? 0 : release.archive_size;
}

}  // namespace

bool staged_matches(const fs::path& staged, const PlannedFile& file) {
  std::error_code error;
  SourceEntry entry;
  const fs::directory_entry found{staged, error};
  return file.size_known && !error && describe_entry(found, entry, error) && entry.is_file() &&
         entry.size == file.bytes && entry.modified == file.modified;
}

std::optional<u64> free_space_at(const GameFilesHooks& hooks, fs::path path) {
  while (!is_folder(path)) {
    if (!path.has_relative_path()) return {};
    path = path.parent_path();
  }
  if (hooks.free_space) return hooks.free_space(path_to_utf8(path));
  std::error_code error;
  const fs::space_info space = fs::space(path, error);
  return error ? std::nullopt : std::optional<u64>{space.available};
}

SpaceNeed space_need(const GameFilesHooks& hooks, const ImportPaths& paths, const ImportPlan& plan,
                     const Switches& switches) {
  SpaceNeed need;
  std::array<u64, part_count> of_part{};
  for (const PlannedFile& file : plan.files) {
    // Files of unknown size can't be added here.
    if (plan.move_source || plan.move_files || !switched_on(file, switches) || !file.size_known) continue;
    if (staged_matches(paths.staging_folder / path_from_utf8(file.target), file)) continue;
    need.copy_bytes += file.bytes;
    of_part[index_of(file.part)] += file.bytes;
  }
  need.needed_bytes = need.copy_bytes + space_margin + bytes_to_unpack(paths, plan);
  need.free_bytes = free_space_at(hooks, paths.destination);
  // Unknown free space counts as enough, so past the return below free_bytes surely holds a value.
  need.enough = !need.free_bytes || *need.free_bytes >= need.needed_bytes;
  if (need.enough) return need;

  for (std::size_t i = 0; i < part_count; ++i) {
    const auto part = static_cast<Part>(i);
    // With 900 MB needed and 700 MB free, leaving out a part of 250 MB needs 650 and is listed;
    // one of 100 MB still needs 800 and is not.
    if (switchable(part) && need.needed_bytes - of_part[i] <= *need.free_bytes) need.short_parts.push_back(part);
  }
  std::ranges::stable_sort(need.short_parts, std::greater{}, [&of_part](Part part) { return of_part[index_of(part)]; });
  return need;
}

}  // namespace zq::app::game_files
