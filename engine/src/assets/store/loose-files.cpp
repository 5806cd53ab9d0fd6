// The store's loose folders: which of them may hold a name, and where the file is.
#include <algorithm>
#include <stdexcept>

#include "assets/store/asset-store.h"
#include "assets/store/host-paths.h"
#include "assets/store/loose-index.h"
#include "assets/wildcard.h"

namespace zq {
namespace fs = std::filesystem;
namespace {

constexpr u64 longest_name = 4096;

// Looks at the name as given, before it is normalized. The empty test comes first because
// `name[0]` needs a byte, and the explicit length 2 keeps the zero byte in the refused set.
void check_name(std::string_view name) {
  if (name.empty() || name.size() > longest_name || name[0] == '/' || name[0] == '\\' ||
      name.find_first_of(std::string_view{":\0", 2}) != name.npos) {
    throw std::runtime_error("invalid asset resource path");
  }
}

void check_component(std::string_view component) {
  if (component == "." || component == "..") throw std::runtime_error("asset path contains traversal");
}

// The only one of the files that answer a name.
std::optional<fs::path> single(std::span<const fs::path> files, std::string_view name) {
  if (files.empty()) return {};
  if (files.size() > 1) throw std::runtime_error("ambiguous loose asset case: " + std::string{name});
  return files[0];
}

}  // namespace

// Roots and filters share their index, so both lists grow at the front together. That renumbers
// the older roots and makes index keys and shadow flags stale, which `mark_loose_shadows` then
// puts right. An empty pattern list still makes a filter, one that admits nothing.
void AssetStore::prepend_loose_overlay(const fs::path& folder, std::span<const std::string_view> patterns) {
  std::vector<std::string> filter;
  for (const std::string_view pattern : patterns) filter.push_back(normalized_path(pattern));
  roots_.insert(roots_.begin(), fs::absolute(folder));
  root_filters_.insert(root_filters_.begin(), std::move(filter));
  mark_loose_shadows();
}

bool AssetStore::loose_allowed(u64 root, std::string_view name) const {
  const Filter& filter = root_filters_[root];
  return !filter || std::ranges::any_of(*filter, [&](const auto& pattern) { return match_wildcard(name, pattern); });
}

bool AssetStore::loose_directory_allowed(u64 root, std::string_view folder) const {
  const Filter& filter = root_filters_[root];
  if (!filter) return true;
  std::string start{folder};
  if (!start.empty()) start += '/';
  return std::ranges::any_of(*filter, [&](const std::string& pattern) {
    const std::string_view fixed = std::string_view{pattern}.substr(0, pattern.find_first_of("*?"));
    return fixed.starts_with(start) || start.starts_with(fixed);
  });
}

std::optional<fs::path> AssetStore::loose_path(std::string_view name) const {
  note_lookup(name);
  check_name(name);
  const std::string normalized = normalized_path(name);
  if (first_component(normalized) == backup_folder) return {};
  // The first root with a file wins. An exception from one root, as for an ambiguous case, ends
  // the search.
  for (u64 root = 0; root < roots_.size(); ++root) {
    if (!loose_allowed(root, normalized)) continue;
    if (auto path = loose_path_in(root, normalized)) return path;
  }
  return {};
}

std::optional<fs::path> AssetStore::loose_file(std::string_view name) const {
  auto path = loose_path(name);
  if (path && observer_.on_loose_file) observer_.on_loose_file(observer_.context, name, *path);
  return path;
}

bool AssetStore::loose_index_enabled() const { return loose_index_ && loose_index_->enabled; }

std::optional<fs::path> AssetStore::loose_path_in(u64 root, std::string_view name) const {
  if (!loose_index_enabled()) return loose_path_listed_in(root, name);
  // Held for the whole walk, because `listing` and `folders` point into the index, which `reset`
  // empties.
  const std::lock_guard lock{loose_index_->mutex};
  std::string key = std::to_string(root) + '|';
  const u64 key_start = key.size();
  std::span<const fs::path> folders{&roots_[root], 1};
  bool linked = false;  // without links on the way the file is inside its root
  for (const std::string_view component : components(name)) {
    check_component(component);
    const auto* listing = loose_index_->listing(key, folders);
    // Null has two meanings: with the index still on there is no such folder; if this very listing
    // switched it off, the walk starts again from the root without it.
    if (!listing) return loose_index_->enabled ? std::nullopt : loose_path_listed_in(root, name);
    const auto found = listing->children.find(std::string{component});
    if (found == listing->children.end()) return {};
    const LooseIndex::Child& child = found->second;
    linked |= child.link;

    // Components are views into `name`, so their addresses give the length walked so far. For
    // `maps/a.txt` in root 0 the keys are `0|` and then `0|maps`.
    const u64 end = static_cast<u64>(component.data() + component.size() - name.data());
    if (end == name.size()) {
      const auto path = single(child.files, name);
      return path && linked && !stays_inside(roots_[root], *path) ? std::nullopt : path;
    }
    if (child.folders.empty()) return {};
    // Stays valid while `listing` adds the next folder, since an `unordered_map` does not move its
    // elements when it grows.
    folders = child.folders;
    key.replace(key_start, key.npos, name.substr(0, end));
  }
  return {};
}

std::optional<fs::path> AssetStore::loose_path_listed_in(u64 root, std::string_view name) const {
  std::vector<fs::path> found{roots_[root]};
  std::error_code error;
  for (const std::string_view component : components(name)) {
    check_component(component);
    found = entries_named(component, found);
    if (found.empty()) return {};
  }
  // Folders go before `single` counts, so one that shares the file's name causes no ambiguity.
  std::erase_if(found, [&](const fs::path& path) { return !fs::is_regular_file(path, error); });
  const auto path = single(found, name);
  return path && !stays_inside(roots_[root], *path) ? std::nullopt : path;
}

}  // namespace zq
