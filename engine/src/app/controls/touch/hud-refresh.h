// HUD refresh: each frame the touch controls learn how the match stands, and are laid out anew.
#pragma once

#include "app/controls/touch/touch-state.h"

namespace zq::app::touch_dispatch_access {

void refresh_hud(Runtime&, u64 now_ns);

std::vector<touch_hud::Order> available_orders(Runtime&);  // to the selected units, by priority
bool right_click_interface(Runtime&);

}  // namespace zq::app::touch_dispatch_access
