// The picture of the multiplayer screens: the open screen, the panel over it, and a message over both.
#pragma once

#include "present/world/viewport.h"
#include "ui/multiplayer/screen-host.h"

namespace zq::ui::frontend_multiplayer {

// `frame` is 640 x 480.
void multiplayer_draw(ScreenHost& host, present::world_renderer::Surface& frame);

}  // namespace zq::ui::frontend_multiplayer
