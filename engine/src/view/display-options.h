// Display options: how a match is drawn, as the player's preferences keep it and `WorldView::display_flags` has it.
#pragma once

#include "base/numbers.h"

namespace zq::display_option {

inline constexpr u16 damage_bars = 1, anti_aliasing = 2, shadows = 4, vehicle_shadows = 8, feature_shadows = 16,
                     shading = 32, dithered_fog = 64, kill_board_pinned = 128, switch_alt = 256;

}  // namespace zq::display_option
