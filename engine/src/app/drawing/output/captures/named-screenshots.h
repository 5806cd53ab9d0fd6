// Named screenshots: as some mods want them, with the date, the map and the players in the file's name.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

struct ScreenshotScene {
  std::string map;
  std::array<std::string, 10> players;  // empty for a free slot
};

// `scene` is null outside a match. Characters that file systems refuse become underscores.
std::string screenshot_file_name(std::string_view prefix, const ScreenshotScene* scene, i32 number);

void capture_named_screenshot(Runtime&);  // of any screen; the status text is the file's name, or says that it failed

}  // namespace zq::app
