// Name check: where the game lies in a chosen folder, told from a few names near its top.
#pragma once

#include "app/files/game-files/source/source-listing.h"
#include "app/files/game-files/staging/import-paths.h"

namespace zq::app::game_files {

struct NameCheck {
  enum class Verdict : u8 {
    here,
    below,  // in one of `folders`
    no_game,
    game_folder,  // it is the game folder itself
    beside        // as `here`, and it lies beside the game folder
  };
  Verdict verdict = Verdict::no_game;
  std::vector<std::string> folders{};
  std::string error{};  // why the chosen folder can't be listed
};

NameCheck check_names(const GameFilesHooks& hooks, const ImportPaths& paths, const std::filesystem::path& chosen);

}  // namespace zq::app::game_files
