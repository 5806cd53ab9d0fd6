// Demo set-up: takes the game's archive out of the installer of the 1997 demo, without running it.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "assets/demo-release.h"

namespace zq::app {

struct DemoSetup {
  enum class Outcome : u8 {
    not_tried,
    no_installer,
    not_recognised,  // programs are there, but not that release
    ready,
    failed,
    disk_full
  };
  Outcome outcome = Outcome::not_tried;
  std::filesystem::path installer;
  std::vector<std::filesystem::path> rejected;  // sorted
  std::filesystem::path folder, archive;
  bool unpacked_now = false;  // else an earlier start did it
  std::string problem;        // for `failed` and `disk_full`
};

// Looks for the installer in `folder`. An archive that is in place already, and sound, is used as it is.
DemoSetup set_up_demo(const std::filesystem::path& folder, const std::filesystem::path& data_folder,
                      const DemoRelease& release);
bool archive_matches(const std::filesystem::path& archive, const DemoRelease& release);

std::string describe_ready(const DemoSetup& setup);
std::string describe_archive_problem(const DemoSetup& setup);  // why a folder has no archives, for the player

}  // namespace zq::app
