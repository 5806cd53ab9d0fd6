// Gestures on the battlefield become clicks, boxes, orders and moves of the camera.
#pragma once

#include "app/controls/touch/touch-state.h"

namespace zq::app::touch_dispatch_access {

void battlefield_gestures(Runtime&, const touch_gestures::GestureBatch& batch);
void battlefield_hover(Runtime&, FramePoint at);

// For the latch that a click or a box has used.
bool click_gives_orders(Runtime&);  // where the pointer is
bool box_gives_orders(Runtime&);

}  // namespace zq::app::touch_dispatch_access
