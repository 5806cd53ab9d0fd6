// A side of the game as the side data file describes it: names, look, and where its panel keeps things.
#pragma once

#include "base/numbers.h"

namespace zq {

struct SideRectangle {
  i32 x1 = 0, y1 = 0, x2 = 0, y2 = 0;
};

struct SideDef {
  char name[30] = {};
  char name_prefix[4] = {};
  char commander[32] = {};
  char interface_gaf[30] = {};
  char font[256] = {};
  i32 energy_color = 0, metal_color = 0;
  SideRectangle rectangles[30];
  i32 index = 0;
};

}  // namespace zq
