// Armies: armed units that advance on an enemy together.
#pragma once

#include "director/planning/analysis.h"

namespace zq::media::director::planning {

struct Army {
  i64 score = 0;              // its metal, up to half less the farther it is from the enemy's start
  std::vector<Point> points;  // where each of it is, and will be in two seconds
  Point centre;
  Point motion;  // in five seconds
};

std::optional<Army> best_army(const Analysis&, u8 player, u32 tick);

}  // namespace zq::media::director::planning
