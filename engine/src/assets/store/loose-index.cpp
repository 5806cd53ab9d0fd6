/*
 * Lists a game folder when it is first asked for and answers later requests from memory. `listing`
 * runs under its caller's lock and merges host folders whose names differ only in case; `reset`
 * takes the lock itself, empties the index and turns it on again.
 */
#include "assets/store/loose-index.h"

#include "assets/store/host-paths.h"
#include "base/text-paths.h"

namespace zq {
namespace fs = std::filesystem;

const AssetStore::LooseIndex::Folder* AssetStore::LooseIndex::listing(const std::string& key,
                                                                      std::span<const fs::path> host_folders) {
  if (const auto known = folders.find(key); known != folders.end()) return &known->second;
  Folder folder;
  bool listed = false;
  for (const fs::path& host_folder : host_folders) {
    std::error_code error;
    fs::directory_iterator entries{host_folder, error};
    if (error) continue;
    listed = true;
    for (const fs::directory_entry& entry : entries) {
      ++folder.entries;
      Child& child = folder.children[normalized_path(base::path_to_utf8(entry.path().filename()))];
      // Both questions follow links, so a link to a file counts as a file; `is_symlink` looks at
      // the link itself.
      if (entry.is_regular_file(error)) child.files.push_back(entry.path());
      if (entry.is_directory(error)) child.folders.push_back(entry.path());
      child.link |= entry.is_symlink(error);
    }
  }
  if (!listed) return nullptr;
  // Tested before the folder is stored: with a limit of 100 and 90 held, a folder of 11 empties
  // the index.
  if (entries_held + folder.entries > entry_limit) {
    folders.clear();
    entries_held = 0;
    enabled = false;
    return nullptr;
  }
  entries_held += folder.entries;
  return &folders.emplace(key, std::move(folder)).first->second;
}

void AssetStore::LooseIndex::reset() {
  const std::lock_guard lock{mutex};
  folders.clear();
  entries_held = 0;
  enabled = true;
}

}  // namespace zq
