// Routes: where units can go, and the searches that are under way.
#pragma once

#include <array>

#include "sim/match-runtime/land/movement-maps.h"
#include "sim/orders/routes/ground-search.h"

namespace zq::sim::match_runtime {

struct Routes {
  ground_orders::SearchScheduler search_jobs;
  std::array<MovementClassMap, 32> movement_class_maps;
};

}  // namespace zq::sim::match_runtime
