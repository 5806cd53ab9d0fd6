// Launcher files: what game launchers write down about where they installed something.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::platform::game_installs {

// All readers stop at the first thing that makes no sense and answer what they have found until there.

std::vector<std::filesystem::path> library_folders(std::string_view text);  // of "libraryfolders.vdf"
// The folder name in an "appmanifest_NUMBER.acf", if the manifest is that of `app`.
std::optional<std::string> manifest_install_dir(std::string_view text, u32 app);
std::vector<std::filesystem::path> heroic_install_paths(std::string_view text);  // of "installed.json"

}  // namespace zq::platform::game_installs
