// Movement: what each unit needs to move. One entry for each slot.
#pragma once

#include <memory>
#include <vector>

#include "sim/orders/air/air.h"

namespace zq::sim::ground_orders {
struct GroundRuntime;
}

namespace zq::sim::match_runtime {

struct Movement {
  std::vector<std::unique_ptr<ground_orders::GroundRuntime>> ground_runtimes;  // none for what cannot move
  std::unique_ptr<ground_orders::GroundRuntime> spare_ground_runtime;
  std::vector<air::AirDriver> air_drivers;
  std::vector<air::AirGoal> air_goals;  // of units that other machines move
};

}  // namespace zq::sim::match_runtime
