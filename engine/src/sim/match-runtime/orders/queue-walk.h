// Queue walk: looks at the orders of one queue in turn.
#pragma once

#include <array>

#include "sim/match-runtime/simulation-state.h"

namespace zq::sim::match_runtime {

constexpr u32 queue_walk_limit = 256;

// Hands each order to `visit` until that answers false. Ends at a chain that bites its own tail, too.
template <typename Order, typename Visit>
void walk_queue(Order* head, Visit visit) {
  std::array<const Order*, queue_walk_limit> seen;
  u32 count = 0;
  for (Order* order = head; order && count < queue_walk_limit; order = order->next) {
    for (u32 i = 0; i < count; ++i) {
      if (seen[i] == order) return;
    }
    seen[count++] = order;
    if (!visit(*order)) return;
  }
}

}  // namespace zq::sim::match_runtime
