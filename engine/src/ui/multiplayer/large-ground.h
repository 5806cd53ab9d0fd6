// Large ground: what a pack of pictures has under the multiplayer screens, so that they fill the window as menus do.
#pragma once

#include <filesystem>
#include <string>

#include "ui/presentation/presentation-frame.h"

namespace zq::ui::frontend_multiplayer {

struct LargeGround {
  std::string picture;  // of the game's own, whose place it takes
  frontend_renderer::OutputSize output;
  frontend_renderer::PresentationFrame frame;

  bool shown() const { return frame.size().width != 0; }
};

// The pack's picture of the menus, and on it "screens/PICTURE.png", which is see-through where it is black. Without the
// two the game's own picture stays. Windows of 4 to 3 would squeeze its letters, so "screens/PICTURE-narrow.png" goes
// before it there.
void lay_ground(LargeGround& ground, const std::filesystem::path& pack, const std::string& picture,
                frontend_renderer::OutputSize output);

}  // namespace zq::ui::frontend_multiplayer
