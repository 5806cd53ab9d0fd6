#include "assets/store/loose-index.h"

#include "assets/store/host-paths.h"
#include "base/text-paths.h"

namespace zq {
namespace fs = std::filesystem;

const AssetStore::LooseIndex::Folder* AssetStore::LooseIndex::listing(const std::string& key,
                                                                      const fs::path& host_folder) {
  if (const auto known = folders.find(key); known != folders.end()) return &known->second;
  std::error_code error;
  if (!fs::is_directory(host_folder, error)) return nullptr;
  fs::directory_iterator entries{host_folder, error};
  if (error) return nullptr;

  Folder folder;
  for (const fs::directory_entry& entry : entries) {
    ++folder.entries;
    const auto [child, added] =
        folder.children.try_emplace(normalized_path(base::path_to_utf8(entry.path().filename())));
    if (added) {
      child->second = {entry.path(), entry.is_regular_file(error), entry.is_directory(error), entry.is_symlink(error)};
    } else {
      child->second.ambiguous = true;
    }
  }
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
