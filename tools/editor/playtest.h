// Playtest: what the game is told so that it starts in the mission of an exported package.
#pragma once

#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

#include "editor/document/section-tree.h"

namespace kry::editor::native {

// Absolute paths, since the game starts in a folder of its own.
inline std::vector<std::string> playtest_arguments(const std::filesystem::path& game_data,
                                                   const std::filesystem::path& package, std::string_view map_id) {
  if (!valid_identifier(map_id)) throw std::runtime_error("Invalid playtest map ID");
  return {"--game-dir",  absolute(game_data).string(), "--content-overlay", absolute(package).string(),
          "--campaign",  std::string{map_id},          "--mission",         "0",
          "--skip-intro"};
}

}  // namespace kry::editor::native
