// Queue walk: looks at the orders of one queue in turn.
#pragma once

#include "sim/match-runtime/simulation-state.h"

namespace zq::sim::match_runtime {

// Hands each order to `visit` until that answers false. Ends at a chain that bites its own tail, too.
template <typename Order, typename Visit>
void walk_queue(Order* head, Visit visit) {
  const Order* behind = head;  // goes half as fast, so only such a chain leads to it
  bool both = false;
  for (Order* order = head; order && visit(*order); both = !both) {
    order = order->next;
    if (both) behind = behind->next;
    if (order == behind) return;
  }
}

}  // namespace zq::sim::match_runtime
