// Scene scale checks: a battlefield that is drawn apart at scale 1 and then resampled shows and leaves the same.
#pragma once

#include <filesystem>

namespace zq::app {

class Runtime;

// Both need a skirmish and leave it as it was. They throw std::runtime_error, and put pictures into the folder.
void check_pixel_particles(Runtime&, const std::filesystem::path& folder);
void check_scene_draw_scale(Runtime&, const std::filesystem::path& folder);

}  // namespace zq::app
