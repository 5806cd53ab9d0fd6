// Order book: all orders that units have, and the squads that they belong to.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <vector>

#include "sim/match-runtime/orders/runtime-order.h"

namespace zq::sim::match_runtime {

struct OrderBook {
  std::vector<std::unique_ptr<RuntimeOrder>> owned_orders;
  std::unique_ptr<RuntimeOrder> refused;
  std::map<u16, RuntimeOrder*> target_observers;  // by the unit that they aim at
  std::array<std::map<i32, std::vector<u16>>, player_count> squads;
};

}  // namespace zq::sim::match_runtime
