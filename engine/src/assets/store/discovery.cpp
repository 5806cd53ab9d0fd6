// Which archives of the game folders are mounted, and in which order.
#include "assets/store/asset-store.h"
#include "assets/store/host-paths.h"
#include "assets/wildcard.h"

namespace zq {
namespace fs = std::filesystem;
namespace {

constexpr i32 no_limit = -1;

// Tries to mount each listed item that matches and records every outcome, also failures and
// archives mounted before.
void mount_matching(AssetStore& store, std::vector<DiscoveredArchive>& found, const std::vector<LooseItem>& listing,
                    std::string_view pattern, i32 limit) {
  // Taken literally, "*.*" would leave out names without a dot.
  if (pattern == "*.*") pattern = "*";
  for (const LooseItem& item : listing) {
    if (item.name == "." || item.name == ".." || !match_wildcard(item.name, pattern)) continue;
    DiscoveredArchive archive;
    archive.path = item.path;
    archive.already_mounted = store.is_mounted(item.path);
    if (!archive.already_mounted) archive.mounted = store.try_mount(item.path, &archive.error);
    found.push_back(archive);
    // Only new mounts count down. A limit of 10 stops after the tenth, when the old value is 1; 0
    // and `no_limit` start below 1 and so never stop the loop.
    if (archive.mounted && limit-- == 1) return;
  }
}

}  // namespace

std::vector<DiscoveredArchive> AssetStore::discover(const DiscoveryPlan& plan, std::span<const fs::path> extra) {
  // Comes first, so that archives whose files are gone don't hold places ahead of the new ones.
  drop_vanished_mounts();
  std::vector<fs::path> plain_roots;
  for (u64 root = 0; root < roots_.size(); ++root) {
    // A root with a filter supplies only chosen names, so it isn't searched for archives.
    if (!root_filters_[root]) plain_roots.push_back(roots_[root]);
  }
  // One listing serves all patterns. An archive that a second pattern matches too is reported
  // again, as already mounted.
  const auto listing = merged_listing(plain_roots, true, [](u64, const LooseItem&) { return true; });

  std::vector<DiscoveredArchive> found;
  mount_matching(*this, found, listing, plan.revision_archive, no_limit);
  mount_matching(*this, found, listing, plan.expansion_pattern, no_limit);
  mount_matching(*this, found, listing, plan.unit_pattern, no_limit);
  mount_matching(*this, found, listing, plan.main_pattern, plan.main_limit);
  for (const fs::path& folder : extra) {
    mount_matching(*this, found, loose_listing(folder), plan.extra_pattern, no_limit);
  }
  if (plan.extra_in_roots) mount_matching(*this, found, listing, plan.extra_pattern, no_limit);
  // Has to follow the last mount, since the marks are kept per mount and new ones start without
  // them.
  mark_loose_shadows();
  return found;
}

std::vector<DiscoveredArchive> AssetStore::discover(std::string_view revision, std::span<const fs::path> extra) {
  DiscoveryPlan plan;
  // "31" gives "rev31.GP3", the same as the plan's default.
  plan.revision_archive = "rev" + std::string{revision} + ".GP3";
  return discover(plan, extra);
}

}  // namespace zq
