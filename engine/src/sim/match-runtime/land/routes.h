// Routes: where units can go, and the searches that are under way.
#pragma once

#include <deque>

#include "sim/match-runtime/land/movement-maps.h"
#include "sim/orders/routes/ground-search.h"

namespace zq::sim::match_runtime {

struct Routes {
  ground_orders::SearchScheduler search_jobs;
  // Their maps refer to them, so they never move. Digests count free ones, too: there are 32 from the start.
  std::deque<MovementClassMap> movement_class_maps{32};
};

}  // namespace zq::sim::match_runtime
