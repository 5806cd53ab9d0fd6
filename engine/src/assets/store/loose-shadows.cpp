// Which archived files are hidden by loose ones of the same name.
#include <set>

#include "assets/store/asset-store.h"
#include "assets/store/host-paths.h"
#include "assets/store/loose-index.h"

namespace zq {
namespace fs = std::filesystem;

struct AssetStore::ShadowWalk {
  AssetStore& store;
  u64 root;
  std::set<fs::path> visited = {};  // links may lead in a circle

  // `prefix` is the way from the root, with a separator at its end.
  void mark(const std::string& prefix, const fs::path& folder) {
    std::error_code error;
    const fs::path canonical = fs::weakly_canonical(folder, error);
    if (!visited.insert(error ? folder : canonical).second) return;
    if (!prefix.empty() && !stays_inside(store.roots_[root], folder)) return;
    for (const LooseItem& item : loose_listing(folder)) {
      const std::string name = normalized_path(prefix + item.name);
      if (item.directory) {
        if (item.name == "." || item.name == ".." || name == backup_folder) continue;
        if (store.loose_directory_allowed(root, name)) mark(prefix + item.name + '\\', item.path);
      } else if (!fs::is_symlink(item.path, error) || stays_inside(store.roots_[root], item.path)) {
        if (store.loose_allowed(root, name)) hide(name);
      }
    }
  }

  void hide(const std::string& name) {
    for (Mount& mount : store.mounts_) {
      const auto node = mount.archive.lookup(name);
      if (node && !mount.archive.nodes()[*node].directory()) mount.node_flags[*node] = shadowed;
    }
  }
};

void AssetStore::mark_loose_shadows() {
  if (loose_index_) loose_index_->reset();
  for (Mount& mount : mounts_) mount.node_flags.assign(mount.archive.nodes().size(), 0);
  if (mounts_.empty()) return;
  for (u64 root = 0; root < roots_.size(); ++root) ShadowWalk{*this, root}.mark("", roots_[root]);
}

}  // namespace zq
