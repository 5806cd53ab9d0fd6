// Game parts: which of its expansions and updates an installation has, told by the names of its archives.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::app::game_files {

enum class Part : u8 { game_archives, update, velmoran, sordane, extra };

Part part_of_archive(std::string_view file_name);

// One sentence for the player: "Brunmark 3.1c with Velmoran, extra units and maps."
std::string ready_text(const std::vector<std::filesystem::path>& archives, bool demo);

}  // namespace zq::app::game_files
