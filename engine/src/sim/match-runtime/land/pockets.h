// Pockets: ground that a new building would cut off, and the ways out of it before it stands.
#pragma once

#include <vector>

#include "sim/match-runtime/legacy-records.h"
#include "sim/orders/routes/ground-orders.h"

namespace zq::sim::match_runtime {

class Match;

struct WayOut {
  u16 unit = 0;
  FixedVec3 place;  // the nearest outside where nobody stands
};

// For the builder himself and those of his player's builders who would be shut in by a building on the site. Empty when
// it leaves a way for everybody. Trees shut a pocket, units that drive don't.
std::vector<WayOut> ways_out_before_building(const Match& match, const zq::Unit& builder,
                                             const ground_orders::OccupancyRectangle& site);

}  // namespace zq::sim::match_runtime
