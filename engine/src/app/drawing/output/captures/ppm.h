// Ppm: pictures written as plain files, for snapshots and for the program's checks.
#pragma once

#include <filesystem>

namespace zq::present::world_renderer {
struct Surface;
}

namespace zq::app {

// Throws std::runtime_error that names the file.
void write_ppm(const std::filesystem::path& path, const present::world_renderer::Surface& picture);

}  // namespace zq::app
