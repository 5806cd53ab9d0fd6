/*
 * Reads which mod a folder holds, and decides from that where an incoming one may go.
 * read_installed_mod turns a folder into a state with id, version and revision, read_kept_version
 * does so for the earlier version inside a mod's folder, and plan_install builds on both without
 * changing the disk. Its plan holds only while the folders stay as they were read.
 */
#include "app/files/mod-packages/installed-mod.h"

#include <fstream>

#include "app/core/options/names.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-folder/mods/mod-choice.h"
#include "app/files/mod-packages/mods-folder.h"
#include "data/mods/mod-profile.h"
#include "formats/documents/mod-manifest.h"
#include "ui/game-files/texts.h"

namespace zq::app::mod_install {
namespace {

namespace fs = std::filesystem;
namespace zqmod = formats::zqmod;
using ui::game_files::fill;

constexpr int most_names = 99;

std::string scalar_text(const zqmod::Node& mapping, std::string_view key) {
  const zqmod::Node* entry = zqmod::find_entry(mapping, key);
  return entry && entry->kind != zqmod::NodeKind::null ? entry->text : std::string{};  // not the "~" of a null
}

// Takes just the entries that tell mods apart and doesn't check the rest, so a mod whose profile
// has other errors is still recognised as long as the document can be read. Without an id it is no
// mod.
std::optional<Incoming> read_manifest(const fs::path& file) {
  std::ifstream stream{file, std::ios::binary};
  std::vector<u8> text(zqmod::max_manifest_bytes + 1);  // one more than it may have, so that it is refused
  stream.read(reinterpret_cast<char*>(text.data()), static_cast<std::streamsize>(text.size()));
  text.resize(static_cast<std::size_t>(stream.gcount()));
  zqmod::Node manifest;
  zqmod::ReadError error;
  // A file that couldn't be opened ends up here too, with no text read.
  if (text.empty() || !zqmod::read_document(text, manifest, error)) return {};
  Incoming mod{scalar_text(manifest, "id"), scalar_text(manifest, "name"), scalar_text(manifest, "version")};
  if (mod.id.empty()) return {};
  const zqmod::Node* packaging = zqmod::find_entry(manifest, "packaging");
  const zqmod::Node* revision = packaging ? zqmod::find_entry(*packaging, "revision") : nullptr;
  if (revision && revision->kind == zqmod::NodeKind::number) integer_value(revision->number, mod.revision);
  return mod;
}

// Where a version goes that doesn't take the mod's own folder.
std::string alongside_name(const Incoming& mod, int number) {
  std::string name = mod.id + "-" + version_folder_part(mod.version);
  // Number 1 gets no suffix; 2 adds "-2".
  if (number > 1) name += "-" + std::to_string(number);
  return name;
}

// Both revisions must be known and equal for already_installed: 3 and 3 are, an incoming 2 over 3
// is an update with `older` set, and 0 over 0 is an update, since two unknown revisions may
// differ.
void plan_same_version(InstallPlan& plan, const Incoming& incoming, const fs::path& mods_folder, std::string folder,
                       InstalledMod installed) {
  const i64 there = installed.mod.revision;
  const bool same = there != 0 && there == incoming.revision;
  plan.kind = same ? InstallPlan::Kind::already_installed : InstallPlan::Kind::update;
  plan.older = !same && there != 0 && incoming.revision < there;
  plan.kept = read_kept_version(mods_folder / path_from_utf8(folder));
  plan.folder = std::move(folder);
  plan.installed = std::move(installed);
}

}  // namespace

Incoming mod_version(const data::mod_profile::ModProfile& profile) {
  return {profile.id, profile.name, profile.version, profile.packaging.revision};
}

// Missing means that nothing is there. A file, a link or a folder without a readable manifest is
// unreadable instead, so that its name isn't taken for a free one.
InstalledMod read_installed_mod(const fs::path& folder) {
  if (!is_there(folder)) return {};
  InstalledMod installed{InstalledMod::State::unreadable};
  if (!is_real_folder(folder)) return installed;
  std::string ignored;
  const auto profile = find_mod_profile(folder, ignored);
  if (auto mod = profile ? read_manifest(*profile) : std::nullopt) {
    installed = {InstalledMod::State::readable, std::move(*mod)};
  }
  return installed;
}

std::optional<InstalledMod> read_kept_version(const fs::path& folder) {
  const auto kept = kept_folder(folder);
  if (!kept) return {};
  InstalledMod version = read_installed_mod(*kept);
  const InstalledMod mod = read_installed_mod(folder);
  // A kept version counts only beside a readable mod of the same id, or rolling back would bring
  // in a different mod. This turns a `missing` state into unreadable, too.
  if (!mod.readable() || mod.mod.id != version.mod.id) version.state = InstalledMod::State::unreadable;
  return version;
}

InstallPlan plan_install(const Incoming& incoming, const fs::path& mods_folder) {
  const auto read = [&](const std::string& folder) { return read_installed_mod(mods_folder / path_from_utf8(folder)); };
  InstallPlan plan;
  plan.installed = read(incoming.id);
  if (plan.installed.readable() && plan.installed.mod.same_version(incoming)) {
    plan_same_version(plan, incoming, mods_folder, incoming.id, plan.installed);
    return plan;
  }
  // Goes on after a free name is found, because the same version may lie under a later number:
  // with the first name free and that version in the second folder, the plan is about the second.
  for (int number = 1; number <= most_names; ++number) {
    std::string folder = alongside_name(incoming, number);
    InstalledMod other = read(folder);
    if (other.readable() && other.mod.same_version(incoming)) {
      plan_same_version(plan, incoming, mods_folder, std::move(folder), std::move(other));
      return plan;
    }
    if (plan.alongside.empty() && other.state == InstalledMod::State::missing) plan.alongside = std::move(folder);
  }
  // With the mod's own folder free, `kind` stays install and no other name is needed.
  if (plan.installed.state == InstalledMod::State::missing) {
    plan.folder = incoming.id;
    plan.alongside.clear();
  } else if (plan.alongside.empty()) {
    plan.kind = InstallPlan::Kind::no_free_name;
  } else if (plan.installed.readable() && plan.installed.mod.id == incoming.id) {
    plan.kind = InstallPlan::Kind::another_version;
    plan.folder = incoming.id;
    plan.kept = read_kept_version(mods_folder / path_from_utf8(incoming.id));
  } else {
    plan.kind = InstallPlan::Kind::folder_in_use;
  }
  return plan;
}

std::string version_label(const Incoming& mod, bool with_revision) {
  if (!with_revision) return mod.version;
  if (mod.revision == 0) return fill("{version} of an unknown revision", {{"version", mod.version}});
  return fill("{version} revision {n}", {{"version", mod.version}, {"n", std::to_string(mod.revision)}});
}

RollBackOffer roll_back_offer(const fs::path& folder) {
  const auto kept = read_kept_version(folder);
  if (!kept || !kept->readable()) return {};
  const InstalledMod mod = read_installed_mod(folder);
  // Equal versions would give two labels that read the same, so only then are revisions added.
  const bool same_version = mod.mod.version == kept->mod.version;
  return {version_label(mod.mod, same_version), version_label(kept->mod, same_version)};
}

}  // namespace zq::app::mod_install
