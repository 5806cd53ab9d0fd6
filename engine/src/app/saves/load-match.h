// Loading a saved match.
#pragma once

#include <filesystem>

namespace zq::app {

class Runtime;

// Leaves a running match only when the file can be used. Says in the status text how it went.
bool load_saved_game(Runtime&, const std::filesystem::path& path);

}  // namespace zq::app
