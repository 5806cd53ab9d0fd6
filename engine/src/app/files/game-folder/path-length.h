// Path length: why the system can't open a folder whose path is too long.
#pragma once

#include <filesystem>
#include <string>

#include "base/numbers.h"

namespace zq::app {

struct PathLimit {
  u64 longest = 0;
  bool long_paths_off = false;  // the player can turn them on
};

// A sentence's end for the player: "its path is..."; empty when the path fits. `extra`: what names of files in the
// folder add to it.
std::string path_length_problem(const std::filesystem::path& path, u64 extra, const PathLimit& limit);
std::string path_length_problem(const std::filesystem::path& path, u64 extra);  // of this system

}  // namespace zq::app
