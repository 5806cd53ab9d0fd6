// Grounds: seamless pictures of what the land is covered with.
#pragma once

#include <array>
#include <vector>

#include "paint/canvas.h"

namespace fixture {

inline constexpr int ground_side = 256;  // pixels, then it repeats

struct Ground {
  std::vector<Colour> colours;
  std::vector<float> relief;  // 0 to 1: what stands out shows first where two grounds meet
};

enum GroundKind {
  ground_grass,
  ground_meadow,
  ground_earth,
  ground_rock,
  ground_sand,
  ground_ash,
  ground_red,
  ground_dust,
  ground_plate,
  ground_kinds
};

const std::array<Ground, ground_kinds>& grounds();
const std::vector<float>& waves();  // brightness of the water's surface, 0 to 1

}  // namespace fixture
