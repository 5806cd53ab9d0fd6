// Bundled content: a game that lies beside the program.
#pragma once

#include <filesystem>
#include <optional>

namespace kry::content {

inline std::optional<std::filesystem::path> bundled_directory(const std::filesystem::path& program_folder) {
  const std::filesystem::path folder = program_folder / "Content";
  std::error_code ignored;
  for (const char* name : {"gamedata/content-root.tdf", "content.hpi"}) {
    if (!std::filesystem::is_regular_file(folder / name, ignored)) return std::nullopt;
  }
  return folder;
}

}  // namespace kry::content
