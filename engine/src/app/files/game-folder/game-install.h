// A game installation as the program finds it: its archives, its mod, and what it lacks.
#pragma once

#include "app/files/game-folder/demo-setup.h"
#include "app/files/game-folder/mods/mod-choice.h"

namespace zq::app {

struct SkippedArchive {
  std::filesystem::path archive;
  std::string reason;
};

struct GameInstall {
  bool exists = false;
  std::vector<std::filesystem::path> archives;  // in the order in which they are mounted
  std::vector<std::string> missing_files;
  std::vector<std::filesystem::path> search_folders;  // the one that hides the others first
  std::shared_ptr<const data::mod_profile::ModProfile> profile;
  std::vector<std::string> profile_errors, profile_warnings;
  std::string path_problem;           // the path is too long
  std::string start_problem;          // the game was started with it, and failed
  std::filesystem::path data_folder;  // holds the archives
  DemoSetup demo;
  std::vector<SkippedArchive> skipped;
};

// Writes nothing into the folder. A demo's archive is unpacked into `data_folder`.
struct InspectionPlaces {
  std::filesystem::path data_folder{};  // of the program; may be empty
  DemoRelease release = demo_1997();
  std::filesystem::path overlay{};  // hides files of the mod and the game; may be empty
};
GameInstall inspect_game_install(const std::filesystem::path& folder, const ModChoice& choice,
                                 const InspectionPlaces& places = {});
bool usable(const GameInstall& install);
// For players: why it can't be played.
std::string describe_install_problem(const GameInstall& install);

}  // namespace zq::app
