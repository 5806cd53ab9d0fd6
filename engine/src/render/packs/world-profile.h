// World profiles: which material pack and which three grounds give a map its look.
#pragma once

#include <array>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace kry::render {

struct WorldProfile {
  std::string name;
  std::filesystem::path directory;    // of its material pack; canonical
  std::array<std::string, 3> layers;  // material keys of rock, dust and gravel
  bool atmosphere = false;
};

// Reads all of "world/world-profiles.tdf" below `root`. `stem` is the map's name without folder and extension. None
// without an error for a map that the file doesn't know: players make maps of their own.
std::optional<WorldProfile> load_world_profile(const std::filesystem::path& root, std::string_view stem,
                                               std::string& error);

}  // namespace kry::render
