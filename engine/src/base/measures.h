// Measures: how long a tick of the game is, and how large the units, the plots and the tiles of its maps.
#pragma once

#include "base/numbers.h"

namespace zq {

inline constexpr u64 ns_in_ms = 1'000'000, ns_in_second = 1'000 * ns_in_ms;

inline constexpr i32 ticks_a_second = 30;
inline constexpr u64 ns_in_tick = ns_in_second / ticks_a_second;  // at normal speed
inline constexpr u32 ms_in_tick = 1'000 / ticks_a_second;

// Places are 16.16 numbers: a whole world unit is this much.
inline constexpr i32 whole = 65536;

inline constexpr i32 plot_size = 16;  // world units
inline constexpr i32 fixed_plot = plot_size * whole, half_plot = fixed_plot / 2;

}  // namespace zq
