// Measures: how long a tick of the game is, and how large the units and the plots of its maps.
#pragma once

#include "base/numbers.h"

namespace zq {

inline constexpr i32 ticks_a_second = 30;

// Places are 16.16 numbers: a whole world unit is this much.
inline constexpr i32 whole = 65536;

inline constexpr i32 plot_size = 16;  // world units
inline constexpr i32 fixed_plot = plot_size * whole, half_plot = fixed_plot / 2;

}  // namespace zq
