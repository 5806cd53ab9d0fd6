// Clicks: what the program tells about a match, so that commands become orders.
#pragma once

#include "sim/orders/selection/gameplay-input.h"

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::test {

sim::gameplay_input::OrderCursorHooks order_hooks(sim::match_runtime::Match& match);

}  // namespace zq::test
