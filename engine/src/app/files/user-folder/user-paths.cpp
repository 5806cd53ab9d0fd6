/*
 * Turns the start choices and stored preferences into one root folder, and derives the paths of
 * saves, pictures, films and recordings from it. own_user_folder settles the root; callers hand it
 * back with a mod name, and the kinds of folder meet in mod_folder_in. place_capture_path sends
 * the game's own output paths through the same functions. Nothing is kept between calls, and no
 * folder is made here.
 */
#include "app/files/user-folder/user-paths.h"

#include <algorithm>

#include "app/core/text/text-paths.h"
#include "base/ascii.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

constexpr const char* folder_beside_files = "Zaqmire";
constexpr const char* stored_key = "zaqmire.user-folder";

// Made absolute first, so that a bare file name has a parent: "prefs.txt" in "/games" gives
// "/games/Zaqmire".
fs::path folder_beside(const fs::path& file) {
  return absolute_or_same(file).lexically_normal().parent_path() / folder_beside_files;
}

// A preferences file named for this run keeps the player's files beside it, without asking the
// platform. `problem` is set just when the platform's folder can't be had.
fs::path usual_folder(const UserFolderChoice& choice, std::string& problem) {
  if (choice.named_preferences) return folder_beside(*choice.named_preferences);
  try {
    return platform::preferences::default_user_folder();
  } catch (const std::exception& error) {
    problem = error.what();
    return folder_beside(choice.preferences_file);
  }
}

fs::path mod_folder_in(const fs::path& user_folder, const char* kind, std::string_view mod) {
  return user_folder / kind / path_from_utf8(mod_subfolder_name(mod));
}

// Expects upper case. "MOVIE001" and "MOVIE***" pass, as does a bare "MOVIE", since nothing
// follows to fail the test; "MOVIES" doesn't.
bool names_film(std::string_view upper) {
  constexpr std::string_view beginning = "MOVIE";
  return upper.starts_with(beginning) &&
         std::ranges::all_of(upper.substr(beginning.size()), [](char c) { return (c >= '0' && c <= '9') || c == '*'; });
}

}  // namespace

// The command line goes before the stored preference, and that before the usual place. A relative
// path from the command line is made absolute, but a stored one is passed over, as it would change
// with the working folder.
fs::path own_user_folder(const UserFolderChoice& choice, const platform::preferences::Map& preferences,
                         std::string& problem) {
  if (choice.named && !choice.named->empty()) return plain_folder(absolute_or_same(*choice.named));
  if (const auto stored = preferences.find(stored_key); stored != preferences.end()) {
    const fs::path folder = path_from_utf8(stored->second);
    if (folder.is_absolute()) return plain_folder(folder);
  }
  return plain_folder(usual_folder(choice, problem));
}

fs::path plain_folder(const fs::path& path) {
  const fs::path normal = path.lexically_normal();
  // "/a/b/" has an empty last part, so its parent "/a/b" is taken. A root such as "/" also ends in
  // a separator, but has to stay whole.
  const bool separator_at_end = !normal.has_filename() && normal.has_parent_path() && normal != normal.root_path();
  return separator_at_end ? normal.parent_path() : normal;
}

std::string mod_subfolder_name(std::string_view mod) {
  if (mod.empty()) return "default";
  // A mod that is itself called "default" would otherwise share the folder of the game.
  return mod == "default" ? "default (mod)" : std::string{mod};
}

fs::path saves_folder(const fs::path& user_folder, std::string_view mod) {
  return mod_folder_in(user_folder, "Saves", mod);
}
fs::path screenshots_folder(const fs::path& user_folder, std::string_view mod) {
  return mod_folder_in(user_folder, "Screenshots", mod);
}
fs::path films_folder(const fs::path& user_folder, std::string_view mod) {
  return mod_folder_in(user_folder, "Films", mod);
}
fs::path recordings_folder(const fs::path& user_folder, std::string_view mod) {
  return mod_folder_in(user_folder, "Recordings", mod);
}
fs::path recording_file(const fs::path& chosen, const fs::path& user_folder, std::string_view mod,
                        std::string_view name) {
  return chosen.empty() ? recordings_folder(user_folder, mod) / path_from_utf8(name) : chosen;
}

// For mod "x", "screenshots/a.png" below the user folder becomes "Screenshots/x/a.png", and
// "MOVIE001/1.png" becomes "Films/x/MOVIE001/1.png". Pass a path just once: a second pass would
// add the mod's folder again.
fs::path place_capture_path(const fs::path& path, const fs::path& user_folder, std::string_view mod) {
  if (user_folder.empty()) return path;
  const fs::path relative = path.lexically_normal().lexically_relative(user_folder);
  // Empty when the two paths have no common root. A path elsewhere on the same root begins with
  // ".." and falls through to the unchanged return below.
  if (relative.empty()) return path;
  const fs::path first = *relative.begin();
  const std::string name = upper_name(path_to_utf8(first));
  fs::path placed;
  if (name == "SCREENSHOTS") {
    placed = screenshots_folder(user_folder, mod);
  } else if (names_film(name)) {
    placed = films_folder(user_folder, mod) / first;
  } else {
    return path;
  }
  for (auto part = std::next(relative.begin()); part != relative.end(); ++part) placed /= *part;
  return placed;
}

bool holds_a_file(const fs::path& folder) {
  std::error_code error;
  for (fs::directory_iterator entry{folder, error}, end; !error && entry != end; entry.increment(error)) {
    // An error of its own, so that one unreadable entry doesn't end the walk. A folder that is
    // missing counts as holding no file.
    std::error_code unknown;
    if (fs::is_regular_file(entry->path(), unknown)) return true;
  }
  return false;
}

std::optional<fs::path> entry_without_case(const fs::path& folder, std::string_view name) {
  std::error_code error;
  for (fs::directory_iterator entry{folder, error}, end; !error && entry != end; entry.increment(error)) {
    // The result has the spelling found on disk, not that of `name`.
    if (base::same_letters(path_to_utf8(entry->path().filename()), name)) return entry->path();
  }
  return {};
}

std::string upper_name(std::string_view name) {
  std::string upper{name};
  for (char& c : upper) {
    // Just a to z, whatever the locale; bytes of other UTF-8 letters stay as they are.
    if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
  }
  return upper;
}

// `taken` must hold names in the form of upper_name, or clashes go unnoticed. The caller adds the
// result to it.
std::string free_file_name(std::string_view name, const std::vector<std::string>& taken) {
  const auto is_free = [&taken](std::string_view candidate) {
    return std::find(taken.begin(), taken.end(), upper_name(candidate)) == taken.end();
  };
  if (is_free(name)) return std::string{name};
  const auto dot = name.rfind('.');
  // "game.sav" splits into "game" and ".sav", giving "game (2).sav". Without a dot, or with the
  // only one in front as in ".cfg", the whole name is the stem.
  const std::string stem{name.substr(0, dot == 0 ? name.npos : dot)};
  const std::string_view extension = name.substr(stem.size());
  for (u64 number = 2;; ++number) {
    std::string candidate = stem + " (" + std::to_string(number) + ")";
    candidate += extension;
    if (is_free(candidate)) return candidate;
  }
}

}  // namespace zq::app
