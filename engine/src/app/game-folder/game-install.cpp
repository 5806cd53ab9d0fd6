/*
 * Inspects a folder to see whether the game can be played from it, with or without a mod.
 * inspect_game_install resolves the profile, discovers the archives the profile's plan asks for,
 * and looks up a few required files through the same store. The GameInstall it fills is judged by
 * usable and put into words by describe_install_problem.
 */
#include "app/game-folder/game-install.h"

#include <cstdio>
#include <system_error>

#include "app/game-folder/data-layout.h"
#include "app/startup/text-paths.h"
#include "assets/store/asset-store.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

constexpr u64 remembered_loose_entries = 16384;

// Two of the directories come from the profile's layout, so a mod that renames them is checked
// under its own names; the palette's path is fixed.
std::vector<std::string> required_files(const data::mod_profile::ModProfile* profile) {
  const data::defs::DataLayout layout = data_layout_of(profile);
  const auto in = [&](data::defs::DataDirectory directory, const char* name) {
    return layout.directories[static_cast<std::size_t>(directory)] + "/" + name;
  };
  using data::defs::DataDirectory;
  return {in(DataDirectory::guis, "mainmenu.gui"), "palettes/palette.pal", in(DataDirectory::gamedata, "sidedata.tdf"),
          in(DataDirectory::gamedata, "sound.tdf")};
}

bool is_folder(const fs::path& path) {
  std::error_code error;
  return fs::is_directory(path, error);
}

std::string joined(const std::vector<std::string>& texts) {
  std::string line;
  for (const std::string& text : texts) line += (line.empty() ? "" : ", ") + text;
  return line;
}

}  // namespace

// Stops at the first stage that fails, so after a profile error the archives, missing files and
// data folder are empty because they were not looked at.
GameInstall inspect_game_install(const fs::path& folder, const ModChoice& choice) {
  GameInstall install;
  install.exists = is_folder(folder);
  if (!install.exists) return install;
  if (!choice.mod_folder.empty()) {
    if (!is_folder(choice.mod_folder)) {
      install.profile_errors.push_back(path_to_utf8(choice.mod_folder) + ": the mod folder does not exist");
      return install;
    }
    // The mod goes in before the game's folder: resolve_folder_profile expects the game's own
    // last.
    install.search_folders.push_back(choice.mod_folder);
  }
  install.search_folders.push_back(folder);
  FolderProfile resolved = resolve_folder_profile(install.search_folders, choice);
  install.profile = std::move(resolved.profile);
  install.profile_errors = std::move(resolved.errors);
  install.profile_warnings = std::move(resolved.warnings);
  if (!install.profile_errors.empty()) return install;

  AssetStore store{install.search_folders, remembered_loose_entries};
  for (const DiscoveredArchive& archive : store.discover(discovery_plan_of(install.profile.get()), {})) {
    // An archive that the store has mounted after all isn't reported as skipped.
    if (archive.mounted || store.is_mounted(archive.path)) continue;
    std::fprintf(stderr, "zaqmire: skipping archive %s: %s\n", path_to_utf8(archive.path.filename()).c_str(),
                 archive.error.c_str());
    install.skipped.push_back({archive.path, archive.error});
  }
  install.archives.assign(store.mount_paths().begin(), store.mount_paths().end());
  for (const std::string& name : required_files(install.profile.get())) {
    // A size of 0 counts as missing, so an empty file doesn't satisfy the check.
    if (store.file_size(name) == 0) install.missing_files.push_back(name);
  }
  // The game's folder even when a mod lies over it.
  install.data_folder = folder;
  return install;
}

// Stricter than the check for a folder named on the command line, which tolerates missing files.
bool usable(const GameInstall& install) {
  return install.profile_errors.empty() && install.exists && !install.archives.empty() && install.missing_files.empty();
}

// Meant for an install that usable refuses: the last line takes it for granted that files are
// missing. The order follows the inspection, since a profile error also leaves the archives empty.
std::string describe_install_problem(const GameInstall& install) {
  if (!install.profile_errors.empty()) {
    std::string text = "Its mod profile cannot be used:";
    for (const std::string& line : install.profile_errors) text += "\n  " + line;
    return text;
  }
  if (!install.exists) return "The folder does not exist.";
  if (install.archives.empty()) return "It holds no Brunmark archives (.hpi, .ufo, .vmx or rev31.gp3 files).";
  return "Its archives lack " + joined(install.missing_files) + ".";
}

}  // namespace zq::app
