// Placement ghost: a finger can't hover, so an armed building stands on the battlefield until it is moved or confirmed.
#pragma once

#include "app/controls/touch/touch-state.h"

namespace zq::app::touch_dispatch_access {

void refresh_placement(Runtime&);        // each frame
void hand_placement_to_touch(Runtime&);  // of a building that a pad has armed
void move_ghost(Runtime&, FramePoint to);
void place_at(Runtime&, FramePoint at);  // or where the ghost waits, if the finger lies near that

}  // namespace zq::app::touch_dispatch_access
