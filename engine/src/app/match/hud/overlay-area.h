// Overlay area: the part of the battlefield that texts and panels over it keep to.
#pragma once

#include "app/match/hud/hud-paint.h"
#include "ui/display-layout/match-layout.h"

namespace zq::app {

ui::display_layout::Rect overlay_area(Runtime&);             // on the canvas
ui::display_layout::Rect overlay_area_on_picture(Runtime&);  // the same on the battlefield's picture
bool overlay_area_contains(Runtime&, f32 x, f32 y);          // a point of the canvas that no panel covers

// Where a point of the 640 by 480 picture's battlefield lies on the battlefield's picture, moved along with the area.
CanvasPoint overlay_point(Runtime&, i32 x, i32 y);

}  // namespace zq::app
