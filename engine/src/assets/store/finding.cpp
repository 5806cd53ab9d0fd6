// Searches through the store in the manner of a folder search.
#include <algorithm>

#include "assets/store/asset-store.h"
#include "assets/store/host-paths.h"
#include "assets/wildcard.h"

namespace zq {
namespace fs = std::filesystem;
namespace {

bool is_dots(const FoundEntry& entry) { return entry.name == "." || entry.name == ".."; }

}  // namespace

std::vector<FoundEntry> AssetStore::find(std::string_view pattern, FindScope scope) const {
  note_lookup(pattern);
  const u64 split = pattern.find_last_of("/\\") + 1;
  const std::string_view folder = pattern.substr(0, split);
  std::string_view name = pattern.substr(split);
  if (name == "*.*") name = "*";

  std::vector<FoundEntry> found;
  if (scope.start < 0) {
    const std::string normalized = normalized_path(folder);
    std::vector<fs::path> folders;
    std::vector<u64> roots;  // to which `folders` belong
    for (u64 root = 0; root < roots_.size(); ++root) {
      if (!folder.empty()) {
        // A folder of one character is a lone separator, and ":" marks a drive. Neither names
        // anything in a loose root, whichever root it is, so the loop ends; the mounts are still
        // asked.
        if (folder.size() == 1 || folder.find(':') != folder.npos) break;
        if (first_component(normalized) == backup_folder || !loose_directory_allowed(root, normalized)) continue;
      }
      // One name can lead to several host folders, such as `Maps` and `maps`. Each is noted with
      // its root, so that `folders` and `roots` stay in step.
      for (fs::path& path : folders_named(roots_[root], normalized)) {
        folders.push_back(std::move(path));
        roots.push_back(root);
      }
    }
    // `index` counts the folders handed to merged_listing, not the roots, so it has to go through
    // `roots` to reach the right filter.
    const auto admits = [&](u64 index, const LooseItem& item) {
      const std::string path = normalized_path(std::string{folder} + item.name);
      return item.directory ? loose_directory_allowed(roots[index], path) : loose_allowed(roots[index], path);
    };
    for (LooseItem& item : merged_listing(folders, folder.empty(), admits)) {
      if (match_wildcard(item.name, name)) found.push_back({std::move(item.name), item.directory, item.size, -1});
    }
    // A search of the loose folders alone ends here; otherwise it goes on with mount 0.
    if (!scope.onward) return found;
    scope.start = 0;
  }
  find_in_mounts(found, folder, name, scope);
  return found;
}

void AssetStore::find_in_mounts(std::vector<FoundEntry>& found, std::string_view folder, std::string_view pattern,
                                FindScope scope) const {
  // A start beyond the last mount finds nothing.
  for (u64 i = static_cast<u64>(scope.start); i < mounts_.size(); ++i) {
    const Mount& mount = mounts_[i];
    if (const auto index = mount.archive.lookup_directory(folder)) {
      const auto nodes = mount.archive.nodes();
      const ArchiveNode& directory = nodes[*index];
      // The children of a directory lie side by side in the node list, so first child and count
      // describe them all.
      for (u32 child = directory.first_child; child < directory.first_child + directory.child_count; ++child) {
        // The loose file that hides this node stands for it. Empty flags mean that nothing in this
        // mount is marked.
        if (!mount.node_flags.empty() && mount.node_flags[child] == shadowed) continue;
        const ArchiveNode& node = nodes[child];
        if (match_wildcard(node.name, pattern)) {
          found.push_back({node.name, node.directory(), node.directory() ? 0 : node.size, static_cast<i32>(i)});
        }
      }
    }
    // Without `onward` just the mount at `start` is searched, even if it lacks the folder.
    if (!scope.onward) return;
  }
}

// Walks down from `folder` and gives full paths joined with "\". An empty folder gives nothing, so
// the whole store can't be scanned this way.
std::vector<std::string> AssetStore::scan_recursive(std::string_view folder, std::string_view pattern,
                                                    FindScope scope) const {
  std::vector<std::string> paths;
  if (folder.empty()) return paths;
  const std::string prefix = std::string{folder} + '\\';
  // Asks for everything, as the pattern is meant for files: "*.fbi" would drop the subfolders that
  // still have to be entered.
  for (const FoundEntry& entry : find(prefix + '*', scope)) {
    // Following "." would never end, and ".." would leave the folder.
    if (is_dots(entry)) continue;
    if (entry.directory) {
      // Goes on only in the source that gave this entry. If loose folders and mount 0 both have
      // the subfolder, find returns it twice; searching onward from the first would list mount 0's
      // files twice.
      const auto below = scan_recursive(prefix + entry.name, pattern, {entry.source, false});
      paths.insert(paths.end(), below.begin(), below.end());
    } else if (match_wildcard(entry.name, pattern)) {
      paths.push_back(prefix + entry.name);
    }
  }
  return paths;
}

// Counts entries, not distinct names: a folder that two mounts give counts twice.
u64 AssetStore::count_entries(std::string_view pattern, bool only_folders) const {
  const auto found = find(pattern);
  return static_cast<u64>(std::ranges::count_if(
      found, [&](const FoundEntry& entry) { return !is_dots(entry) && (entry.directory || !only_folders); }));
}

}  // namespace zq
