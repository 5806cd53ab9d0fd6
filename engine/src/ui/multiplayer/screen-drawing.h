// The picture of the multiplayer screens: the open screen, the panel over it, and a message over both.
#pragma once

#include "present/world/viewport.h"
#include "ui/display-layout/match-layout.h"
#include "ui/multiplayer/screen-host.h"

namespace zq::ui::frontend_multiplayer {

const LoadedPanel& full_panel(const ScreenHost& host);                          // the one that fills the screen
gui_layout::Layout multiplayer_layout(const ScreenHost& host);                  // its gadgets, where they are drawn
std::optional<display_layout::Rect> multiplayer_cover(const ScreenHost& host);  // a smaller panel or a message over it
// `frame` is 640 x 480.
void multiplayer_draw(ScreenHost& host, present::world_renderer::Surface& frame);

}  // namespace zq::ui::frontend_multiplayer
