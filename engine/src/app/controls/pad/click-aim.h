// Click aim: whom a pad's click means in the middle of a fight.
#pragma once

#include "app/controls/touch/touch-state.h"

namespace zq::app::pad_access {

// Of the button that selects and gives orders. None where there is no fight, 0 where the click means what lies there.
std::optional<u16> enemy_of_click(Runtime&, FramePoint pointer);

}  // namespace zq::app::pad_access
