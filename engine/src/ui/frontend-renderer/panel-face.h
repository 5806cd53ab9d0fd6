// Panel face: what a panel without a picture of its own looks like behind its gadgets.
#pragma once

#include "present/world/viewport.h"
#include "ui/frontend-renderer/screen-resources.h"

namespace zq::ui::frontend_renderer {

// Fills the surface with the nine tiles of the game that make a panel of any size. False when they are missing.
bool draw_panel_tiles(present::world_renderer::Surface& surface, const ScreenResources& screen);

}  // namespace zq::ui::frontend_renderer
