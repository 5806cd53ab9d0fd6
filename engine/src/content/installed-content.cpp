/*
 * Inspects a managed folder and replaces the fingerprint of its files with one of what the game
 * would read from it. The inspection supplies a digest for each version of a gameplay path, and
 * the mounted AssetStore tells which version wins. The two are joined by the file's target, so
 * provider_of has to spell an archive's name as the inspection does, in lower case and without
 * folders.
 */
#include "content/installed-content.h"

#include <algorithm>
#include <map>

#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "content/content-names.h"
#include "content/digests.h"
#include "content/inspection/inspect.h"
#include "platform/storage/application-folders.h"

namespace kry::content {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view gameplay_folders[] = {"ai",       "units", "weapons", "gamedata", "scripts",
                                                 "features", "maps",  "camps",   "download", "objects3d"};

bool gameplay_path(std::string_view path) {
  const std::size_t slash = path.find('/');
  // The whole first part must match: "units/a.fbi" counts, "units" and "unitsx/a.fbi" don't.
  return slash != path.npos && std::ranges::count(gameplay_folders, path.substr(0, slash)) != 0;
}

// For each gameplay path, its digest in each file that has it, by the target of that file.
using Versions = std::map<std::string_view, std::map<std::string_view, std::string_view>>;

// Keys and values are views into the inventory, which has to outlive the map. A loose file stands
// under its target twice, as path and as provider, because provider_of returns the path itself for
// it.
Versions gameplay_versions(const Inventory& inventory) {
  Versions versions;
  for (const File& file : inventory.files) {
    if (file.kind == kind::loose && gameplay_path(file.target)) versions[file.target][file.target] = file.sha256;
    for (const Resource& resource : file.resources) {
      if (gameplay_path(resource.path)) versions[resource.path][file.target] = resource.sha256;
    }
  }
  return versions;
}

// The target of the file that the game reads it from; empty when it lies in no mounted archive.
std::string provider_of(const zq::AssetStore& store, std::string_view path) {
  if (store.loose_file(path)) return std::string{path};
  const auto archive = store.providing_archive(path);
  return archive ? zq::base::lower(path_text(archive->filename())) : "";
}

std::string gameplay_fingerprint(const Inventory& inventory, const zq::AssetStore& store) {
  Fingerprint fingerprint;
  // The tag keeps fingerprints made by different rules apart. A change to what is added below
  // needs a new one, and to_json names the same v3.
  fingerprint.add("gameplay-resources-v3");
  for (const std::string_view folder : gameplay_folders) {
    fingerprint.add(folder);
    for (const std::string& name : store.list_effective_recursive(folder, "")) fingerprint.add(name);
  }
  for (const auto& [path, digests] : gameplay_versions(inventory)) {
    const std::string provider = provider_of(store, path);
    if (provider.empty()) continue;
    // If x.gp3 and y.gp3 both hold "units/a.fbi" and the store reads y.gp3, the digest from y.gp3
    // alone is added. A provider without a digest means that store and inspection saw different
    // files.
    const auto digest = digests.find(provider);
    if (digest == digests.end()) throw std::runtime_error("The game reads a file that was not inspected: " + provider);
    fingerprint.add(path);
    fingerprint.add(digest->second);
  }
  return fingerprint.text();
}

}  // namespace

std::unique_ptr<zq::AssetStore> open_store(const fs::path& destination) {
  auto store = std::make_unique<zq::AssetStore>(std::vector{destination}, zq::remembered_loose_entries);
  for (const zq::DiscoveredArchive& archive : store->discover(zq::DiscoveryPlan{.extra_in_roots = true}, {})) {
    if (!archive.mounted && !archive.already_mounted)
      throw std::runtime_error(path_text(archive.path) + ": " + archive.error);
  }
  return store;
}

Inventory inspect_installed(const fs::path& destination, const Options& options) {
  Inventory inventory = inspect(destination, options);
  inventory.installed = true;
  if (!inventory.errors.empty()) return inventory;
  try {
    inventory.fingerprint = gameplay_fingerprint(inventory, *open_store(destination));
  } catch (const std::exception& error) {
    inventory.errors.push_back(error.what());
  }
  return inventory;
}

fs::path default_destination() {
  // weakly_canonical accepts a path whose end doesn't exist yet. The last two folders are joined
  // on afterwards, so they aren't resolved.
  try {
    // Some systems reach the home folder through a link of their own, and an import follows none.
    return fs::weakly_canonical(zq::platform::preferences::data_home()) / "HalveksBrunmark" / "Game Data";
  } catch (const std::runtime_error&) {
    throw std::runtime_error("The local application-data directory is unavailable");
  }
}

}  // namespace kry::content
