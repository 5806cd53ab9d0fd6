/*
 * Decides whether a folder can be played and, when it can't, puts the reason into words. The
 * search folders lead to a mod profile; the profile decides which archives are looked for and
 * where the needed files lie; mounting then fills in the archives and the missing files. The asset
 * store lives just as long as the mounting, so a GameInstall carries paths and no open store.
 * Problems are collected in its fields, from which both the verdict and the description are read,
 * so a new kind of problem has to be added to both.
 */
#include "app/files/game-folder/game-install.h"

#include <cstdio>
#include <set>

#include "app/core/text/text-paths.h"
#include "app/files/game-folder/mods/data-layout.h"
#include "app/files/game-folder/mods/profile-report.h"
#include "app/files/game-folder/path-length.h"
#include "assets/store/asset-store.h"
#include "data/languages.h"
#include "platform/storage/what-is-there.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using platform::is_folder;

constexpr u64 longest_archive_name = 13;  // with its separator

// Paths inside the game's data that serve as a probe for a complete installation. A mod may rename
// the folders of the GUIs and the game data, so those come from its layout, while the palette's
// path is fixed.
std::vector<std::string> required_files(const data::mod_profile::ModProfile* profile) {
  const data::defs::DataLayout layout = data_layout_of(profile);
  const auto in = [&](data::defs::DataDirectory directory, const char* name) {
    return base::said_of(layout.directories, directory) + "/" + name;
  };
  using data::defs::DataDirectory;
  return {in(DataDirectory::guis, "mainmenu.gui"), "palettes/palette.pal", in(DataDirectory::gamedata, "sidedata.tdf"),
          in(DataDirectory::gamedata, "sound.tdf")};
}

std::string joined(const std::vector<std::string>& texts) {
  std::string line;
  for (const std::string& text : texts) line += (line.empty() ? "" : ", ") + text;
  return line;
}

void note_skipped(GameInstall& install, const fs::path& archive, const std::string& reason) {
  std::fprintf(stderr, "zaqmire: skipping archive %s: %s\n", path_to_utf8(archive.filename()).c_str(), reason.c_str());
  install.skipped.push_back({archive, reason});
}

// Needs `install.profile` to be set already, because the names of the needed files depend on it. A
// file of size 0 counts as missing.
void take_mounted(GameInstall& install, const AssetStore& store, const fs::path& folder) {
  install.archives.assign(store.mount_paths().begin(), store.mount_paths().end());
  install.missing_files.clear();
  for (const std::string& name : required_files(install.profile.get())) {
    if (store.file_size(name) == 0) install.missing_files.push_back(name);
  }
  install.data_folder = folder;
}

void mount_all(GameInstall& install, const fs::path& folder) {
  AssetStore store{install.search_folders, remembered_loose_entries};
  for (const DiscoveredArchive& archive : store.discover(discovery_plan_of(install.profile.get()), {})) {
    // An archive that is mounted already isn't a failure, so it isn't reported.
    if (!archive.mounted && !archive.already_mounted) note_skipped(install, archive.path, archive.error);
  }
  take_mounted(install, store, folder);
}

void mount_demo(GameInstall& install) {
  // Replaces the folders of the search that found nothing, so an overlay doesn't lie over the
  // demo.
  install.search_folders = {install.demo.folder};
  AssetStore store{install.search_folders, remembered_loose_entries};
  std::string error;
  if (!store.try_mount(install.demo.archive, &error)) note_skipped(install, install.demo.archive, error);
  take_mounted(install, store, install.demo.folder);
}

// What is there but can't be opened isn't missing.
std::string refused_archives(const std::vector<SkippedArchive>& skipped) {
  std::set<std::string> names;  // several patterns may find one
  for (const SkippedArchive& archive : skipped) names.insert(path_to_utf8(archive.archive.filename()));
  if (names.size() > 1) return "These archives cannot be opened: " + joined({names.begin(), names.end()}) + ".";
  // A single name leaves room for the reason, taken from its first refusal. `skipped` must not be
  // empty here, or there would be no name to read; the caller checks that.
  return *names.begin() + " cannot be opened: " + skipped.front().reason + ".";
}

}  // namespace

GameInstall inspect_game_install(const fs::path& folder, const ModChoice& choice, const InspectionPlaces& places) {
  GameInstall install;
  install.exists = is_folder(folder);
  if (!install.exists) {
    install.path_problem = path_length_problem(folder, 0);
    return install;
  }
  // The order of the three additions decides whose files win: overlay, then mod, then game.
  if (!places.overlay.empty()) install.search_folders.push_back(places.overlay);
  if (!choice.mod_folder.empty()) {
    if (!is_folder(choice.mod_folder)) {
      const std::string problem = path_length_problem(choice.mod_folder, 0);
      install.profile_errors.push_back(path_to_utf8(choice.mod_folder) + ": the mod folder " +
                                       (problem.empty() ? "does not exist" : "cannot be read: " + problem));
      return install;
    }
    install.search_folders.push_back(choice.mod_folder);
  }
  install.search_folders.push_back(folder);
  FolderProfile resolved = resolve_folder_profile(install.search_folders, choice);
  install.profile = std::move(resolved.profile);
  install.profile_errors = std::move(resolved.errors);
  install.profile_warnings = std::move(resolved.warnings);
  if (!install.profile_errors.empty()) return install;

  mount_all(install, folder);
  // The demo is tried just for a folder with neither archives nor a profile.
  if (!install.archives.empty() || install.profile) return install;
  // The folder's own path may fit while that of an archive in it doesn't, and then it would look
  // like a folder without archives. So 13 more characters are allowed for.
  install.path_problem = path_length_problem(folder, longest_archive_name);
  if (!install.path_problem.empty()) return install;
  install.demo = set_up_demo(folder, places.data_folder, places.release);
  // With another outcome `install.demo` stays filled in, and the description is made from it.
  if (install.demo.outcome == DemoSetup::Outcome::ready) mount_demo(install);
  return install;
}

bool usable(const GameInstall& install) {
  return install.path_problem.empty() && install.profile_errors.empty() && install.exists &&
         !install.archives.empty() && install.missing_files.empty() && install.start_problem.empty();
}

std::string describe_install_problem(const GameInstall& install) {
  // Comes before the check for a missing folder: a path that is too long leaves `exists` false as
  // well, and its length is the more useful reason.
  if (!install.path_problem.empty()) return "It could not be read: " + install.path_problem;
  if (!install.profile_errors.empty()) {
    return "Its mod profile cannot be used:" + list_profile_errors(install.profile_errors);
  }
  if (!install.exists) return std::string{data::languages::interface_text("The folder does not exist.")};
  if (install.archives.empty()) {
    // Archives that were found but refused are named, unless the demo's setup found an installer;
    // then the demo's own problem is described.
    const bool only_refused = !install.skipped.empty() && install.demo.installer.empty();
    return only_refused ? refused_archives(install.skipped) : describe_archive_problem(install.demo);
  }
  // Expects an install that isn't usable. With no file missing, a failed start is what remains.
  if (install.missing_files.empty()) return "The game could not start with it: " + install.start_problem;
  return "Its archives lack " + joined(install.missing_files) + ".";
}

}  // namespace zq::app
