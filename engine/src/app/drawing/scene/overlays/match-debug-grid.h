// The debug grid of a match: contour lines and what the match knows of each plot, while the console has them on.
#pragma once

#include <vector>

#include "base/numbers.h"

namespace zq::app {

class Runtime;
struct MatchModels;
struct SceneView;

// The colours of the grid's marks. They change with each tick, but all frames of one tick show the same.
struct DebugGridRandom {
  u32 tick = 0;
  bool valid = false, recording = false;
  std::vector<i32> values;
  std::size_t cursor = 0;
  u32 seed = 1;
};
void start_debug_grid_draw(DebugGridRandom& random, u32 tick);
i32 next_debug_grid_random(DebugGridRandom& random);

void draw_match_debug_grid(Runtime&, MatchModels& models, const SceneView& view);  // into the frame's list

}  // namespace zq::app
