// Measures: how long a tick of the game is, and how large the units, the plots and the tiles of its maps.
#pragma once

#include "base/numbers.h"

namespace zq {

inline constexpr u64 ns_in_ms = 1'000'000, ns_in_second = 1'000 * ns_in_ms;

inline constexpr i32 ticks_a_second = 30;
inline constexpr u64 ns_in_tick = ns_in_second / ticks_a_second;  // at normal speed
inline constexpr u32 ms_in_tick = 1'000 / ticks_a_second;
inline constexpr i32 normal_speed = 10;  // a match that is set to 20 runs twice as fast

// Angles have 65,536 steps to the turn.
inline constexpr i32 quarter_turn = 16384, third_of_turn = 21845;

// Places are 16.16 numbers: a whole world unit is this much.
inline constexpr i32 whole = 65536;

inline constexpr i32 plot_size = 16;  // world units
inline constexpr i32 plot_bits = 20;  // the lower ones of a place tell where in its plot it lies
inline constexpr i32 fixed_plot = 1 << plot_bits, half_plot = fixed_plot / 2;
static_assert(fixed_plot == plot_size * whole);

constexpr i32 plot_of(i32 place) { return place >> plot_bits; }
constexpr i32 plot_of_world_units(i32 world_units) { return world_units >> 4; }
static_assert(plot_of_world_units(plot_size) == 1 && plot_of_world_units(-1) == -1);
// The first of so many plots, when the middle of their row is nearest to `middle`.
constexpr i32 first_plot(i32 middle, i32 plots) { return plot_of(middle - plots * half_plot + half_plot); }
constexpr i32 middle_of_plots(i32 first, i32 plots) { return first * fixed_plot + plots * half_plot; }

// World units, and pixels of a map's picture, that a tile is wide. Sight tells them apart one by one, too.
inline constexpr i32 tile_side = 32;

}  // namespace zq
