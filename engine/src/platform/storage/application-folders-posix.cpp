// The half of "application folders" that asks a POSIX system.
#ifndef _WIN32
#include <stdexcept>

#include "platform/environment.h"
#include "platform/launchers/game-installs.h"
#include "platform/storage/application-folders.h"
#include "platform/storage/files.h"

namespace zq::platform::preferences {
namespace {

namespace fs = std::filesystem;

constexpr std::size_t most_user_dirs_bytes = 65'536;

// A folder that a variable names, or its usual place below the home folder. Relative values do not count.
fs::path xdg_folder(const char* variable, const char* usual) {
  const fs::path named = environment_value(variable).value_or("");
  if (named.is_absolute()) return named;
  const fs::path home = game_installs::home_folder();
  return home.empty() ? fs::path{} : home / usual;
}

}  // namespace

fs::path data_home() {
  const fs::path folder = xdg_folder("XDG_DATA_HOME", ".local/share");
  if (folder.empty()) throw std::runtime_error("Local AppData directory unavailable");
  return folder;
}

fs::path data_directory() { return freedesktop_data_directory(data_home()); }

fs::path documents_directory() {
  const fs::path home = game_installs::home_folder();
  if (home.empty()) throw std::runtime_error("Documents directory unavailable");
  const auto text = file_start(xdg_folder("XDG_CONFIG_HOME", ".config") / "user-dirs.dirs", most_user_dirs_bytes);
  return xdg_documents_directory(text.value_or(""), home).value_or(home / "Documents");
}

}  // namespace zq::platform::preferences
#endif
