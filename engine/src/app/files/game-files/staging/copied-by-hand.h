// Files copied by hand: what the player has put where the game folder belongs, with a file manager.
#pragma once

#include "app/files/game-files/staging/import-paths.h"

namespace zq::app::game_files {

struct CopiedFiles {
  enum class Kind : u8 { nothing, in_place, misnamed, loose };
  Kind kind = Kind::nothing;
  std::string folder{};                 // the misnamed one
  std::vector<std::string> archives{};  // the loose ones, sorted
};

CopiedFiles find_copied_files(const ImportPaths& paths);
// Renames them into the game folder; replaces nothing. True when there is a game folder then.
bool adopt_copied_files(const ImportPaths& paths, const CopiedFiles& files, std::string* error = nullptr);

}  // namespace zq::app::game_files
