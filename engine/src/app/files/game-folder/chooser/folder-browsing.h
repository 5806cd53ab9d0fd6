// Folder browsing: what a folder holds for the player who looks for the game.
#pragma once

#include <filesystem>
#include <string>

namespace zq::app {

struct GameDirectory;

inline bool is_folder(const std::filesystem::path& path) {
  std::error_code error;
  return std::filesystem::is_directory(path, error);
}
std::string verdict_of(const GameDirectory& directory);  // what can be played there
}  // namespace zq::app
