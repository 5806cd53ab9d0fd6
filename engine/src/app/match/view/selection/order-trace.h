// Order trace: what the option --trace-input tells of the orders that a click gives.
#pragma once

#include <optional>

#include "sim/orders/selection/gameplay-input.h"

namespace zq {
struct WorldView;
}

namespace zq::app {

void trace_resolution(const WorldView& view, sim::gameplay_input::OrderCommand command, u16 target,
                      const std::optional<FixedVec3>& ground, u16 bound, bool queued);
void trace_order(const World& world, u32 index, u32 count, const sim::gameplay_input::SelectionOrder& order);
void trace_move(const World& world, const sim::gameplay_input::SelectionOrder& order, bool accepted, bool queued);

}  // namespace zq::app
