// Picture file: a painted sheet as a PNG file.
#pragma once

#include <filesystem>
#include <string>

#include "app/core/painting/painter.h"

namespace zq::app {

// What is transparent shows the sheets' background.
bool write_game_files_png(const std::filesystem::path& path, const touch_paint::Canvas& canvas, std::string& error);

}  // namespace zq::app
