// Screen art: all that a screen is drawn with, for those who go on without what is missing of it.
#pragma once

#include <functional>

#include "ui/frontend-renderer/screen-resources.h"

namespace zq::ui::frontend_renderer {

// Without the layout. Each piece that can't be read stays empty, and `skipped` is told its file and why.
using SkippedArt = std::function<void(std::string_view file, const char* why)>;
ScreenResources load_screen_art(const AssetStore& assets, const ScreenAssetNames& names, const SkippedArt& skipped);

}  // namespace zq::ui::frontend_renderer
