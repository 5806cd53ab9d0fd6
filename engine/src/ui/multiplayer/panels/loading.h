// Loading a multiplayer panel from the game's files, and where it then stands on the screen.
#pragma once

#include "ui/multiplayer/screen-host.h"

namespace zq::ui::frontend_multiplayer {

constexpr i32 screen_width = 640, screen_height = 480;

// Sprites, and the picture unless another is named, bear the layout's name; both may be missing. A panel without a
// picture takes the colours of the one `below`. Throws when the layout or the game's common art can't be read.
LoadedPanel load_panel(const AssetStore& assets, const std::string& layout, const char* picture,
                       const LoadedPanel* below);

}  // namespace zq::ui::frontend_multiplayer
