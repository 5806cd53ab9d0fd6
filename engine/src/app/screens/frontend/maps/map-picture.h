// The picture of the chosen map that the map selection shows.
#pragma once

#include <array>
#include <vector>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

struct MapPictureState {
  u64 picture = 0;  // the handle that the map selection holds
  u64 loads = 0;
  std::vector<u8> pixels;        // red, green, blue
  std::array<u8, 3> backdrop{};  // fills the place around the picture
  u64 source_width = 0, source_height = 0;
  u64 content_width = 0, content_height = 0;                // the part that shows the map
  i32 box_x = 0, box_y = 0, box_width = 0, box_height = 0;  // inside the gadget "MAPPIC"
};

MapPictureState& map_picture(Runtime&);

// Fits the part of a map that can be played, in pixels, into a box. Throws for a map without such a part.
void fit_map_picture(MapPictureState& picture, i32 box_width, i32 box_height, u32 map_width, u32 map_height);

// Over the composed screen; nothing without a picture or a place for it.
void draw_map_picture(Runtime&);

}  // namespace zq::app
