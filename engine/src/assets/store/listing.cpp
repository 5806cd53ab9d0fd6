// Lists of the files that the store would serve, each name once.
#include <algorithm>
#include <set>
#include <stdexcept>
#include <unordered_set>

#include "assets/store/asset-store.h"
#include "assets/store/host-paths.h"
#include "base/text-paths.h"

namespace zq {
namespace fs = std::filesystem;
namespace {

constexpr u64 longest_folder = 4096;

void check_arguments(std::string_view folder, std::string_view ending) {
  // The length is given because the set contains a zero byte, at which a plain C string would end.
  const std::string_view never{":\\\0", 3};
  if (folder.size() > longest_folder || folder.starts_with('/') || folder.find_first_of(never) != folder.npos ||
      ending.find_first_of(never) != ending.npos || ending.find('/') != ending.npos) {
    throw std::runtime_error("invalid asset listing path");
  }
}

}  // namespace

// Collects names from the loose roots in order, then from the mounts in order. Each name keeps the
// place where it was first offered, and the public lists differ only in recursion and sorting.
std::vector<std::string> AssetStore::list_resources(std::string_view folder, std::string_view ending,
                                                    bool recursive) const {
  check_arguments(folder, ending);
  note_lookup(folder);
  const std::string below = normalized_path(folder);
  // Checked on the normalized parts, so a ".." is found wherever it stands, while a name like
  // "a..b" passes.
  for (const std::string_view component : components(below)) {
    if (component == "." || component == "..") throw std::runtime_error("asset listing contains traversal");
  }
  // The closing "/" keeps "units" from also matching "unitsold/x.fbi".
  const std::string prefix = below.empty() ? below : below + '/';
  const std::string wanted_ending = normalized_path(ending);
  const auto qualifies = [&](const std::string& name) {
    // Without recursion, a further "/" after the prefix means the file lies deeper and is left
    // out.
    return name.starts_with(prefix) && (recursive || name.find('/', prefix.size()) == name.npos) &&
           name.ends_with(wanted_ending);
  };
  std::vector<std::string> names;
  std::unordered_set<std::string> known;
  const auto offer = [&](std::string name) {
    // Only the first source to offer a name adds it, so an archived file that a loose one replaces
    // isn't listed again.
    if (known.insert(name).second) names.push_back(std::move(name));
  };

  for (u64 root = 0; root < roots_.size(); ++root) {
    if (first_component(below) == backup_folder || !loose_directory_allowed(root, below)) continue;
    std::set<std::string> own;  // sorted: a folder's own order differs from machine to machine
    for (const fs::path& start : folders_named(roots_[root], below)) {
      // Cuts off the host's spelling of the folder, for which the prefix stands in. With the start
      // /game/Units, 11 bytes long, /game/Units/ARM.fbi leaves /ARM.fbi and becomes units/arm.fbi.
      const u64 start_length = base::path_to_utf8(start).size();
      for (fs::recursive_directory_iterator entry{start}, end; entry != end; ++entry) {
        std::string name = prefix + normalized_path(base::path_to_utf8(entry->path()).substr(start_length));
        // Keeps a plain listing to one level. As `name` is the whole path from the root, `.backup`
        // is closed only at the top and not deeper down.
        if (!recursive || name == backup_folder) entry.disable_recursion_pending();
        // is_regular_file follows links, so a linked file counts only if its target lies within
        // the root. Linked folders below the start aren't entered, which is the iterator's
        // default.
        if (!entry->is_regular_file() || (entry->is_symlink() && !stays_inside(roots_[root], entry->path()))) continue;
        if (qualifies(name) && loose_allowed(root, name)) own.insert(std::move(name));
      }
    }
    for (const std::string& name : own) offer(name);
  }
  for (const Mount& mount : mounts_) {
    // Takes all entries of the archive, however deep, and leaves the choice of folder and ending
    // to `qualifies`.
    for (const ArchiveEntry& entry : mount.archive.entries()) {
      std::string name = normalized_path(entry.path);
      if (qualifies(name)) offer(std::move(name));
    }
  }
  return names;
}

std::vector<std::string> AssetStore::list_effective(std::string_view folder, std::string_view ending) const {
  auto names = list_resources(folder, ending, false);
  // Gives up the order of the sources for one by name. Callers that need the order of precedence
  // use list_effective_in_mount_order.
  std::ranges::sort(names);
  return names;
}

std::vector<std::string> AssetStore::list_effective_in_mount_order(std::string_view folder,
                                                                   std::string_view ending) const {
  return list_resources(folder, ending, false);
}

std::vector<std::string> AssetStore::list_effective_recursive(std::string_view folder, std::string_view ending) const {
  // Not sorted as a whole: names are in order within each loose root, and archived ones follow as
  // their archives list them.
  return list_resources(folder, ending, true);
}

}  // namespace zq
