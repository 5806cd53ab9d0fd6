// Panel placement: some screens are panels that lie over what was there before.
#pragma once

#include "present/world/viewport.h"

namespace zq::app {

class Runtime;
struct FrontendView;
struct RunState;

inline constexpr i32 canvas_width = 640, canvas_height = 480;  // for which the menus are drawn

// Where the open screen's own picture begins on the frame. Its gadgets are placed from there.
present::world_renderer::ScreenPoint panel_origin(Runtime&);

bool panel_over_screen(const FrontendView&, const RunState&);
// Keeps the frame for the panel that opens now.
void keep_picture_below_panel(Runtime&);
// Makes a whole frame of the panel's picture.
void compose_panel_over_parent(Runtime&);

}  // namespace zq::app
