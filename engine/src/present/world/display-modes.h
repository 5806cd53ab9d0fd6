// Display modes: the sizes of screen that the options offer, in their order.
#pragma once

#include "base/numbers.h"

namespace zq::present::world_renderer {

struct DisplayMode {
  i32 width = 0, height = 0;
  u32 detail = 0;  // travels with the mode
};

// By width, then height, without those narrower than 640 or lower than `minimum_height`. Answers how many are left.
i32 sort_display_modes(DisplayMode* modes, i32 count, i32 minimum_height);
// The mode beside the given one, round the ends. Sorts, too. False when there is no such mode.
bool cycle_display_mode(DisplayMode* modes, i32 count, i32 width, i32 height, bool backwards, DisplayMode& out);

}  // namespace zq::present::world_renderer
