// The ring of orders, which opens where the battlefield was held and gives its order there.
#pragma once

#include "app/controls/touch/touch-state.h"

namespace zq::app::touch_dispatch_access {

void open_radial(Runtime&, FramePoint at, u16 pressed_unit = 0);  // it may have driven on since the finger landed
void radial_pick(Runtime&, touch_hud::RadialItem item);           // one that isn't available leaves the ring open
void show_unit_info(Runtime&);                                    // of the selected unit

}  // namespace zq::app::touch_dispatch_access
