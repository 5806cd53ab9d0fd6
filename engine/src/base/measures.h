// Measures: how long a tick of the game is, and how large a plot of its maps.
#pragma once

#include "base/numbers.h"

namespace zq {

inline constexpr i32 ticks_a_second = 30;

// In world units. As 16.16 numbers places stand in these, too.
inline constexpr i32 plot_size = 16;
inline constexpr i32 fixed_plot = plot_size * 65536, half_plot = fixed_plot / 2;

}  // namespace zq
