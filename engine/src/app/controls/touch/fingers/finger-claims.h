// Who gets a finger that lands: of all that lies there, what lies on top.
#pragma once

#include "app/controls/touch/touch-state.h"

namespace zq::app::touch_dispatch_access {

void claim(Runtime&, ClaimedFinger& finger);
bool for_map(const ClaimedFinger& finger);  // large or small

}  // namespace zq::app::touch_dispatch_access
