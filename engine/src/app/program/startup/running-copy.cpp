/*
 * Uses a lock file in the data folder to find out whether another copy of the program is running.
 * The copy that holds the lock sets the folder through which packages arrive. A later copy leaves
 * its packages there, waits for them to vanish and reports that it can end. Registering the mod
 * file type with the desktop is separate, but both jobs are left out for runs that keep to
 * themselves.
 */
#include "app/program/startup/running-copy.h"

#include <algorithm>
#include <cstdio>

#include "app/core/options/options.h"
#include "app/core/window/window-icon.h"
#include "app/files/game-folder/game-folder-search.h"
#include "app/files/mods/hand-over.h"
#include "app/files/mods/install-queue.h"
#include "base/threads.h"
#include "platform/environment.h"
#include "platform/storage/file-types.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

// 60 polls of 50 ms make 3000 ms, the longest wait.
constexpr u32 poll_milliseconds = 50;
constexpr int most_polls = 60;

// Runs of their own: checks, and those with other preferences than the player's.
bool keeps_to_itself(const Options& options) {
  return options.headless_check || options.unattended || options.preferences_file;
}

// A request counts as taken once its file is gone. A failed look ends the wait for it too, since
// exists then gives false.
void wait_until_taken(const std::vector<fs::path>& requests) {
  const auto waits = [](const fs::path& request) {
    std::error_code error;
    return fs::exists(request, error);
  };
  for (int polls = 0; polls < most_polls && std::any_of(requests.begin(), requests.end(), waits); ++polls) {
    base::threads::sleep_ms(poll_milliseconds);
  }
}

std::optional<fs::path> known_data_folder(const Options& options) {
  try {
    return data_folder_of(options);
  } catch (const std::exception&) {
    return {};
  }
}

}  // namespace

RunningCopy take_part_of_running_copy(const Options& options) {
  RunningCopy copy;
  // Without a data folder the result has neither a lock nor handed_over, and this copy goes on
  // alone.
  const auto data_folder = keeps_to_itself(options) ? std::nullopt : known_data_folder(options);
  if (!data_folder) return copy;
  const fs::path handoff = *data_folder / "opened-mods";
  std::error_code error;
  fs::create_directories(*data_folder, error);
  copy.lock = platform::FileLock::take(*data_folder / "zaqmire.lock", error);
  if (copy.lock) {
    mod_install::set_handoff_folder(handoff);
  } else if (!error && !options.install_mods.empty()) {  // with an error nobody else can hold it either
    const auto requests = mod_install::hand_files_over(handoff, options.install_mods);
    wait_until_taken(requests);
    // Depends on requests having been left, not on their being taken: it is true even after the
    // full wait.
    copy.handed_over = !requests.empty();
  }
  return copy;
}

void register_file_type(const Options& options) {
  const std::string driver = platform::environment_value("SDL_VIDEO_DRIVER").value_or("");
  if (keeps_to_itself(options) || options.user_folder || options.data_dir || driver == "offscreen" ||
      driver == "dummy") {
    return;
  }
  const auto program = platform::file_types::running_executable();
  if (!program) return;
  const auto registration = platform::file_types::register_mod_file_type(*program, window_icon_png());
  for (const std::string& line : registration.lines) std::fprintf(stderr, "zaqmire: file types: %s\n", line.c_str());
  if (!registration.error.empty()) std::fprintf(stderr, "zaqmire: file types: %s\n", registration.error.c_str());
}

}  // namespace zq::app
