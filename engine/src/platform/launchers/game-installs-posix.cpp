// The half of "game installs" that asks a POSIX system.
#ifndef _WIN32
#include <pwd.h>
#include <unistd.h>

#include <algorithm>

#include "platform/environment.h"
#include "platform/launchers/game-installs.h"

namespace zq::platform::game_installs {

namespace fs = std::filesystem;

constexpr std::size_t most_drives = 32;

// Without a home there are no roots at all; paths built on an empty one would be relative to the
// current folder.
SearchRoots default_search_roots() {
  const fs::path home = home_folder();
  return home.empty() ? SearchRoots{} : search_roots_under(home);
}

fs::path home_folder() {
  // An empty `HOME` counts as unset, and the user database is asked instead.
  if (const auto home = environment_value("HOME"); home && !home->empty()) return *home;
  const passwd* user = getpwuid(getuid());
  return user && user->pw_dir ? user->pw_dir : "";
}

std::vector<fs::path> drive_folders() {
  const passwd* user = getpwuid(getuid());
  if (!user) return {};
  std::vector<fs::path> drives;
  for (const char* media : {"/media", "/run/media"}) {
    std::error_code error;
    // A missing media folder sets `error`, so the loop does not start; an error on the way ends it
    // and keeps the drives found so far.
    for (fs::directory_iterator entry{fs::path{media} / user->pw_name, error}, end; !error && entry != end;
         entry.increment(error)) {
      std::error_code unreadable;
      if (entry->is_directory(unreadable)) drives.push_back(entry->path());
    }
  }
  // `unique` drops only neighbours, so sorting comes first. It also makes the cut keep the same
  // drives each time.
  std::sort(drives.begin(), drives.end());
  drives.erase(std::unique(drives.begin(), drives.end()), drives.end());
  if (drives.size() > most_drives) drives.resize(most_drives);
  return drives;
}

}  // namespace zq::platform::game_installs
#endif
