// Worlds: what the land of each planet is made of, for maps of any layout.
#pragma once

#include "land/map-plan.h"

namespace fixture {

struct Layout {
  std::vector<Spot> starts;  // even and dry ground
  float hills = 40;          // height of the greatest
  float water = 0.5f;        // 0 none, 1 a lot, 1.7 nothing but islands; where the world has any
  std::uint32_t seed = 1;
  float camp = 170;                                              // pixels of even ground around each start
  std::function<float(float x, float z, float height)> shape{};  // has the last word on the height of each place
  bool bare = false;                                             // nothing but ore on it
};

float distance_to_line(Spot at, Spot from, Spot to);

// Gives a plan its planet, its land and what grows there. `planet` is the name that briefings know.
void settle(const Game& game, MapPlan& plan, const std::string& planet, const Layout& layout);

}  // namespace fixture
