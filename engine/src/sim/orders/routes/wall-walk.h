// The walk along walls that tells whether a goal can be reached at all, and how near one comes to it.
#pragma once

#include <cstdint>

#include "sim/orders/routes/ground-search.h"

namespace zq::sim::ground_orders {

struct WalkEnd {
  i32 rest = 0;   // from there to the goal; 0: it gets there
  i64 steps = 0;  // to that place
};

// Both mark the cells that they walk on, and the place where they end as a goal cell if it is nearer.
WalkEnd walk_along_walls(SearchWorker& worker, i64 most_steps = INT64_MAX);
WalkEnd walk_past_units(SearchWorker& worker);  // as if nobody stood anywhere; leaves `way_past_units`

bool crossed_start_goal_axis(i32 hit_x, i32 hit_z, i32 target_x, i32 target_z, i32 x, i32 z);

}  // namespace zq::sim::ground_orders
