/*
 * Derives the folders of an import from the game folder and the data folder, and looks up names
 * below a base. Copying and committing use find_without_case to meet existing spellings and
 * passes_through_link to stay inside the base.
 */
#include "app/files/game-files/staging/import-paths.h"

#include <chrono>

#include "app/core/text/text-paths.h"
#include "app/files/game-files/game-parts.h"
#include "app/files/user-folder/user-paths.h"
#include "assets/demo-release.h"

namespace zq::app::game_files {

namespace fs = std::filesystem;
ImportPaths import_paths(const fs::path& destination, const fs::path& data_folder) {
  // With a separator at the end, parent_path would give the folder itself and not its parent.
  const fs::path folder = without_last_separator(destination), import = data_folder / "import";
  return {folder, folder.parent_path(), data_folder, import, import / "Brunmark", import / "state"};
}

fs::path demo_data_folder(const ImportPaths& paths) {
  return paths.data_folder.empty() ? fs::path{} : paths.data_folder / demo_1997().folder_name;
}

std::string old_folder_name(u32 number) {
  // Number 1 gives "Brunmark (old)", number 2 "Brunmark (old) 2".
  return "Brunmark (old)" + (number < 2 ? std::string{} : " " + std::to_string(number));
}

bool is_partial(std::string_view name) { return name.size() > partial_ending.size() && name.ends_with(partial_ending); }

i64 seconds_since_1970(fs::file_time_type time) {
  // Floor goes down before 1970 too: half a second before it gives -1, not 0.
  return std::chrono::file_clock::to_sys(std::chrono::floor<std::chrono::seconds>(time)).time_since_epoch().count();
}

fs::file_time_type file_time_from_seconds(i64 seconds) {
  return std::chrono::file_clock::from_sys(std::chrono::sys_seconds{std::chrono::seconds{seconds}});
}

fs::path without_last_separator(fs::path path) {
  while (!path.has_filename() && path.has_relative_path()) path = path.parent_path();
  return path;
}

bool passes_through_link(const fs::path& base, const fs::path& target) {
  const fs::path way = target.lexically_relative(base);
  if (way.empty()) return true;
  for (const fs::path& step : way) {
    // Looked for in the whole way first, as the walk below can end early.
    if (step == "..") return true;
  }
  fs::path reached = base;
  for (const fs::path& step : way) {
    if (step == ".") continue;
    reached /= step;
    std::error_code error;
    const fs::file_status status = fs::symlink_status(reached, error);
    // Below a name that isn't there, nothing can be a link yet.
    if (!fs::exists(status)) return false;
    if (!fs::is_regular_file(status) && !fs::is_directory(status)) return true;
  }
  return false;
}

// From the first missing component on, the asked spelling is kept. With only "MODS" on a disk that
// tells case apart, "Mods/new/a.zip" gives "MODS/new/a.zip" and found is false.
FoundName find_without_case(const fs::path& base, std::string_view name) {
  FoundName result{base};
  for (const std::string_view component : components_of(name)) {
    fs::path next = result.path / path_from_utf8(component);
    if (result.found && !is_there(next)) {
      const auto other = entry_without_case(result.path, component);
      result.found = other.has_value();
      if (other) next = *other;
    }
    result.path = std::move(next);
  }
  return result;
}

}  // namespace zq::app::game_files
