// Filtered terrain: ground that is seen from far, as the mean of the map pixels under each pixel of the view.
#pragma once

#include <array>
#include <vector>

#include "base/numbers.h"

namespace zq::formats::tnt {
struct Map;
}
namespace zq::platform::job_pool {
class Pool;
}

namespace zq::app {

struct TerrainWindow {
  u32 column = 0, row = 0;                  // the map pixel in the picture's upper left corner
  u32 shown_width = 0, shown_height = 0;    // of the map; what lies beyond is black
  i32 output_width = 0, output_height = 0;  // of the picture
  f32 scale = 1;                            // its pixels to a map pixel, below 1
};

// False, with the picture undefined, for a map whose tiles don't fit together.
bool box_filter_terrain(const formats::tnt::Map& map, const std::array<u8, 1024>& palette, const TerrainWindow& window,
                        std::vector<u8>& picture, platform::job_pool::Pool* pool);

}  // namespace zq::app
