// Palette: nearest colours between two palettes of red, green, blue and a byte that is not used.
#pragma once

#include <array>
#include <span>

#include "base/numbers.h"

namespace zq {

// For each colour of `from` the index in `to` with the least sum of differences, the first of equals.
std::array<u8, 256> remap_palette(std::span<const u8, 1024> from, std::span<const u8, 1024> to);

}  // namespace zq
