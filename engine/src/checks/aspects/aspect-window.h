// The window as a camera: set to an exact number of pixels, and read back whole.
#pragma once

#include <filesystem>
#include <optional>

#include "app/match/view/camera/match-camera.h"
#include "checks/frames/frame-comparison.h"

namespace zq::app {

inline constexpr MapSize review_aspects[] = {{1280, 960}, {1920, 1080}, {2520, 1080}};  // pixels

std::optional<std::filesystem::path> folder_named_by(const char* variable);  // none when it is unset or empty
bool absolute_with_parent(const std::filesystem::path& folder);              // which exists

enum class Sizing { done, unmeasured, refused };
Sizing set_window_pixels(Runtime&, MapSize pixels);  // whatever the display's density
FramePicture photograph_window(Runtime&);            // draws a frame; with the bars beside the picture
bool has_size(const FramePicture& picture, MapSize size);

}  // namespace zq::app
