// Slider pieces: of which pictures a scroll bar is put together, and where each goes.
#pragma once

#include <array>

#include "ui/gadgets/lists/scroll-bars.h"

namespace zq::ui::gui_input {

struct SliderPiece {
  i32 piece = 0;  // 0 to 2: start, middle and end of the track; 3 to 5: of the knob
  i32 x = 0, y = 0;
};
using SliderSizes = std::array<ScrollFrame, 6>;  // by piece; 0 for what is missing

std::vector<SliderPiece> slider_pieces(const ScrollArea& track, i32 knob_pos, i32 knob_size, const SliderSizes& sizes);

}  // namespace zq::ui::gui_input
