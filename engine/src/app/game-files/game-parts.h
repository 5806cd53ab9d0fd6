// Game parts: which of its expansions and updates an installation has, told by the names of its archives.
#pragma once

#include <filesystem>
#include <string_view>
#include <vector>

#include "ui/game-files/screen-model.h"

namespace zq::app::game_files {

ui::game_files::PartKind part_of_archive(std::string_view file_name);
ui::game_files::PartsPresent parts_of(const std::vector<std::filesystem::path>& archives);

}  // namespace zq::app::game_files
