/*
 * Turns names from the game into files on the host, whose file system may tell cases apart. Names
 * are compared in the form that normalized_path gives, and folders_named follows such a name one
 * component at a time through entries_named, keeping every host folder that fits. loose_listing
 * reads one folder, and merged_listing lays several over each other. Directory order differs
 * between machines, so listings and matches are sorted before they are returned.
 */
#include "assets/store/host-paths.h"

#include <algorithm>
#include <unordered_map>

#include "base/ascii.h"
#include "base/text-paths.h"

namespace zq {
namespace fs = std::filesystem;
namespace {

char upper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - ('a' - 'A')) : c; }

// "_" stands between the cases of letters, so it matters which of them is compared.
bool before(const LooseItem& a, const LooseItem& b) {
  const auto less = [](char x, char y) { return static_cast<u8>(upper(x)) < static_cast<u8>(upper(y)); };
  if (std::ranges::lexicographical_compare(a.name, b.name, less)) return true;
  // Names that differ only in case are ordered by their bytes, `Maps` before `maps`, so the result
  // doesn't depend on the order in which the disk gave them.
  return !std::ranges::lexicographical_compare(b.name, a.name, less) && a.name < b.name;
}

u32 file_size(const fs::directory_entry& entry) {
  std::error_code error;
  if (!entry.is_regular_file(error)) return 0;
  const auto size = entry.file_size(error);
  // Held at the largest u32, since a plain cast would turn a file of exactly 4 GiB into one of
  // size 0.
  return error ? 0 : static_cast<u32>(std::min<std::uintmax_t>(size, UINT32_MAX));
}

bool is_dots(const LooseItem& item) { return item.name == "." || item.name == ".."; }

std::vector<LooseItem> sorted_listing(std::vector<LooseItem> items, const fs::path& folder) {
  std::ranges::sort(items, before);
  // Added after the sort, because names that begin with "!" or a space would otherwise come before
  // the dots.
  items.insert(items.begin(), {{".", folder, true, 0}, {"..", folder / "..", true, 0}});
  return items;
}

}  // namespace

std::string host_path_key(const fs::path& path) {
  std::string key = base::path_to_utf8(path);
  std::ranges::replace(key, '\\', '/');
  return key;
}

std::string full_path_key(const fs::path& path) {
  // weakly_canonical resolves links and dots and also takes a path whose last parts don't exist.
  std::string key = host_path_key(fs::weakly_canonical(path));
  std::ranges::transform(key, key.begin(), upper);
  return key;
}

std::string normalized_path(std::string_view name) {
  std::string result;
  result.reserve(name.size());
  for (const char c : name) {
    if (c != '/' && c != '\\') {
      // An example: \Units//ARM.fbi/ becomes units/arm.fbi. The first separator is dropped as the
      // result is still empty, the doubled one because a "/" is already there, and the last one
      // after the loop.
      result += base::lower(c);
    } else if (!result.empty() && result.back() != '/') {
      result += '/';
    }
  }
  if (result.ends_with('/')) result.pop_back();
  return result;
}

bool stays_inside(const fs::path& root, const fs::path& candidate) {
  std::error_code error;
  fs::path path = fs::weakly_canonical(candidate, error);
  if (error) return false;
  // Climbs from the resolved path towards the top until it meets `root`. Asking the file system
  // and not comparing text lets a root that is itself reached through a link still match. Parts
  // that don't exist are never equivalent and are just climbed past.
  while (!fs::equivalent(path, root, error)) {
    if (!path.has_relative_path()) return false;
    path = path.parent_path();
  }
  return true;
}

std::vector<LooseItem> loose_listing(const fs::path& folder) {
  std::error_code error;
  // No folder gives an empty list, while an empty folder gives the two dot entries. merged_listing
  // relies on this difference.
  if (!fs::is_directory(folder, error)) return {};
  std::vector<LooseItem> items;
  for (const fs::directory_entry& entry : fs::directory_iterator{folder, error}) {
    items.push_back(
        {base::path_to_utf8(entry.path().filename()), entry.path(), entry.is_directory(error), file_size(entry)});
  }
  return sorted_listing(std::move(items), folder);
}

std::vector<LooseItem> merged_listing(std::span<const fs::path> folders, bool top, const Admission& admits) {
  const auto left_out = [&](u64 folder, const LooseItem& item) {
    return (top && normalized_path(item.name) == backup_folder) || !admits(folder, item);
  };
  std::unordered_map<std::string, std::vector<LooseItem>> merged;
  bool listed = false;
  // Runs from the last folder to the first, so that earlier folders replace what later ones put
  // in.
  for (u64 folder = folders.size(); folder-- > 0;) {
    std::unordered_map<std::string, std::vector<LooseItem>> own;
    for (LooseItem& item : loose_listing(folders[folder])) {
      listed = true;
      if (is_dots(item) || left_out(folder, item)) continue;
      auto& equals = own[normalized_path(item.name)];
      // Of folders that differ only in case one is enough, because folders_named finds all of them
      // again by the normalized name. Files are separate entries and all stay.
      if (!item.directory || std::ranges::none_of(equals, &LooseItem::directory)) equals.push_back(std::move(item));
    }
    for (auto& [name, equals] : own) {
      auto& known = merged[name];
      // The first folder's entry takes over the spelling of the one it replaces: `maps` in folder
      // 0 over `Maps` in folder 1 keeps folder 0's path but is shown as `Maps`.
      if (!known.empty()) equals[0].name = std::move(known[0].name);
      known = std::move(equals);
    }
  }
  if (!listed) return {};
  std::vector<LooseItem> items;
  for (auto& [name, equals] : merged) std::ranges::move(equals, std::back_inserter(items));
  // The map has no order of its own, so sorting is needed here too. The dot entries get their
  // paths from the first folder.
  return sorted_listing(std::move(items), folders[0]);
}

std::vector<fs::path> entries_named(std::string_view name, std::span<const fs::path> folders) {
  std::vector<fs::path> found;
  std::error_code error;
  for (const fs::path& folder : folders) {
    // A folder that can't be read ends only its own loop; opening the next one sets `error` anew.
    for (fs::directory_iterator entry{folder, error}, end; !error && entry != end; entry.increment(error)) {
      if (normalized_path(base::path_to_utf8(entry->path().filename())) == name) found.push_back(entry->path());
    }
  }
  std::ranges::sort(found);
  return found;
}

// Starts with `root` and replaces the set with the matching subfolders at each component. An empty
// name gives `root` itself without a look at the disk. A ".." matches nothing, because a directory
// iterator leaves out the dot entries.
std::vector<fs::path> folders_named(const fs::path& root, std::string_view normalized) {
  std::vector<fs::path> folders{root};
  std::error_code error;
  for (const std::string_view component : components(normalized)) {
    folders = entries_named(component, folders);
    std::erase_if(folders, [&](const fs::path& path) { return !fs::is_directory(path, error); });
  }
  // Links may have led elsewhere on the way, so the folders reached are checked against `root` at
  // the end.
  if (!normalized.empty()) std::erase_if(folders, [&](const fs::path& path) { return !stays_inside(root, path); });
  return folders;
}

std::string_view first_component(std::string_view normalized) { return normalized.substr(0, normalized.find('/')); }

// The parts are views into the caller's text and last no longer than it does.
std::vector<std::string_view> components(std::string_view normalized) {
  std::vector<std::string_view> parts;
  while (!normalized.empty()) {
    parts.push_back(first_component(normalized));
    // Takes the "/" along with the part; the last part has none, so the length is capped.
    // "units/arm" loses 6 characters, then 3, not 4.
    normalized.remove_prefix(std::min(parts.back().size() + 1, normalized.size()));
  }
  return parts;
}

}  // namespace zq
