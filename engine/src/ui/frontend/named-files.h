// Named files: what the player has kept under names of his own, such as saved games.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "ui/frontend/save-paths.h"

namespace zq::ui::frontend {

struct NamedFile {
  std::filesystem::path path;
  std::string name;  // without its ending
};

// Of one ending such as "SAV", in any case; newest first. A name counts once, and the saves folder before the others.
std::vector<NamedFile> list_named_files(const SaveRoots& roots, std::string_view ending);

bool savegame_title_allowed(std::string_view title);  // may it be the name of a file?
// Where a new one goes. An ending that the player typed is left out. Empty for a title that isn't allowed.
std::filesystem::path named_file_path(const SaveRoots& roots, std::string_view title, std::string_view ending);

}  // namespace zq::ui::frontend
