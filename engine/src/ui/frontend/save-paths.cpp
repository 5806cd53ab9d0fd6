#include "ui/frontend/save-paths.h"

#include <algorithm>
#include <string>

#include "base/ascii.h"
#include "base/text-paths.h"

namespace zq::ui::frontend {
namespace {

namespace fs = std::filesystem;

bool stays_in_folder(const fs::path& path) {
  if (path.has_root_path()) return false;
  const fs::path normal = path.lexically_normal();
  return normal.empty() || *normal.begin() != "..";
}

bool is_there(const fs::path& path) {
  std::error_code error;
  return fs::exists(path, error);
}

}  // namespace

fs::path savegame_host_path(const SaveRoots& roots, std::string_view name, SavePathUse use) {
  std::string text{name};
  std::replace(text.begin(), text.end(), '\\', '/');
  const fs::path path = base::path_from_utf8(text);
  if (path.has_root_path()) return roots.base / path;
  const std::string_view first = std::string_view{text}.substr(0, text.find('/'));
  if (!base::same_letters(first, "SAVEGAME")) return stays_in_folder(path) ? roots.base / path : fs::path{};

  const fs::path rest = base::path_from_utf8(std::string_view{text}.substr(std::min(first.size() + 1, text.size())));
  if (!stays_in_folder(rest)) return {};
  fs::path place = roots.saves / rest;
  if (use == SavePathUse::writing || rest.empty() || is_there(place)) return place;
  for (const fs::path& folder : roots.extra) {
    if (is_there(folder / rest)) return folder / rest;
  }
  return place;
}

}  // namespace zq::ui::frontend
