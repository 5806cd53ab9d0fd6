/*
 * Turns names in the game's own terms into paths on the host. A name is first brought to one
 * spelling, then put below the saves folder or the base folder. A relative name that climbs out of
 * its folder gives an empty path.
 */
#include "ui/frontend/save-paths.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "base/ascii.h"
#include "base/text-paths.h"

namespace zq::ui::frontend {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view saved_games = "SAVEGAME";

bool stays_in_folder(const fs::path& path) {
  if (path.has_root_path()) return false;
  // "a/../b" becomes "b" and stays; "a/../../b" becomes "../b" and is refused.
  const fs::path normal = path.lexically_normal();
  return normal.empty() || *normal.begin() != "..";
}

bool is_there(const fs::path& path) {
  std::error_code error;
  return fs::exists(path, error);
}

}  // namespace

fs::path save_relative_path(std::string_view name) {
  std::string text{name};
  std::ranges::replace(text, '\\', '/');
  // Without a slash the whole name is compared.
  const std::size_t first = std::min(text.find('/'), text.size());
  if (base::same_letters(text.substr(0, first), saved_games)) text.replace(0, first, saved_games);
  return base::path_from_utf8(text);
}

fs::path savegame_host_path(const SaveRoots& roots, std::string_view name, SavePathUse use) {
  const fs::path path = save_relative_path(name);
  if (path.has_root_path()) return roots.base / path;
  if (path.empty() || *path.begin() != saved_games) return stays_in_folder(path) ? roots.base / path : fs::path{};

  fs::path rest;
  for (auto part = std::next(path.begin()); part != path.end(); ++part) rest /= *part;
  if (!stays_in_folder(rest)) return {};
  fs::path place = roots.saves / rest;
  // Writing goes to the saves folder. Reading tries the extra folders in order when the file isn't
  // there, and falls back to the saves path.
  if (use == SavePathUse::writing || rest.empty() || is_there(place)) return place;
  for (const fs::path& folder : roots.extra) {
    if (is_there(folder / rest)) return folder / rest;
  }
  return place;
}

}  // namespace zq::ui::frontend
