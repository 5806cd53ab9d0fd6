/*
 * Brings the files found into target order, drops repeats, and derives total, fingerprint and
 * presence flags from what is left. The order of the steps matters: the fingerprint doesn't depend
 * on the search order once the files are sorted and single, and the missing parts are told from
 * flags that note_presence sets. A second run on the same inventory would add the bytes and
 * messages again.
 */
#include "content/inspection/summarize.h"

#include <algorithm>
#include <set>

#include "content/digests.h"

namespace kry::content {
namespace {

void keep_one_of_each_target(Inventory& inventory) {
  // Stable, so the first one found wins. With digests 1, 1 and 2 for one target, the first is
  // kept, the second dropped without a word, and the third is an error.
  std::ranges::stable_sort(inventory.files, {}, &File::target);
  std::vector<File> kept;
  for (File& file : inventory.files) {
    if (kept.empty() || kept.back().target != file.target) {
      kept.push_back(std::move(file));
    } else if (kept.back().sha256 != file.sha256) {
      inventory.errors.push_back("Different source files have the same destination: " + file.target);
    }
  }
  inventory.files = std::move(kept);
}

void note_presence(Inventory& inventory, const std::string& demo_digest) {
  // The views point into inventory.files, which must stay unchanged while the set is used.
  std::set<std::string_view> names;
  for (const File& file : inventory.files) {
    inventory.music_present |= file.kind == kind::music;
    // The digest is that of the archive, not of its installer, so a copy lying by itself counts
    // too.
    inventory.demo_present |= file.sha256 == demo_digest;
    inventory.revision_archive_present |= file.target == "rev31.gp3";
    inventory.velmoran_present |= file.target == "vmdata.vmx" || file.target == "vmmiss.vmx";
    inventory.sordane_present |= file.target == "sodata.vmx" || file.target.starts_with("sordane");
    for (const Resource& resource : file.resources) names.insert(resource.path);
    if (file.kind == kind::loose) names.insert(file.target);
  }
  // The three may lie in different files. Exact matching works because the scan and classify have
  // lowercased these paths.
  inventory.base_present = names.contains("units/armcom.fbi") && names.contains("units/corcom.fbi") &&
                           names.contains("gamedata/sidedata.tdf");
  inventory.campaigns_present = std::ranges::any_of(
      names, [](std::string_view name) { return name.starts_with("camps/") && name.ends_with(".tdf"); });
}

void tell_what_is_missing(Inventory& inventory) {
  const std::pair<bool, const char*> parts[] = {
      {inventory.base_present, "Base game commander and side definitions are missing."},
      {inventory.campaigns_present, "Campaign definitions are missing."},
      {inventory.velmoran_present, "Velmoran archives were not detected."},
      {inventory.sordane_present, "Sordane archives were not detected."},
      {inventory.revision_archive_present, "The rev31.gp3 official update archive is missing."},
      {inventory.music_present, "No numbered music tracks (2-99) were detected."}};
  for (const auto& [present, text] : parts) {
    if (!present) inventory.diagnostics.push_back(text);
  }
  inventory.diagnostics.push_back(
      "Content presence is an inventory check, not verification of official versions, complete campaigns, or mission "
      "playability.");
}

}  // namespace

void summarize(Inventory& inventory, const zq::DemoRelease& demo) {
  keep_one_of_each_target(inventory);
  Fingerprint fingerprint;
  for (const File& file : inventory.files) {
    inventory.bytes += file.bytes;
    fingerprint.add(file.target);
    fingerprint.add(file.sha256);
  }
  inventory.fingerprint = fingerprint.text();
  note_presence(inventory, digest_text(demo.archive_sha256));
  tell_what_is_missing(inventory);
}

}  // namespace kry::content
