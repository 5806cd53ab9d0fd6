// The hand that shows where the map can be dragged. The game has none, so it is drawn here.
#pragma once

#include <array>
#include <string_view>

#include "formats/pictures/gaf.h"

namespace zq::app {

std::string_view hand_row(i32 row);  // 26 of them: '#' dark, '.' light

// In the colours of the palette that come nearest to black and white.
formats::gaf::Sequence drawn_hand(const std::array<u8, 1024>& palette);

}  // namespace zq::app
