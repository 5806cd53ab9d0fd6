// Orders to the selected units: what a command means for each of them at the unit or the ground under the pointer.
#pragma once

#include <optional>
#include <string>

#include "sim/orders/selection/gameplay-input.h"

namespace zq::app {

class Runtime;

using sim::gameplay_input::OrderCommand;

// The name of the orders that were given, to be shown to the player; empty when some were only taken back.
// `target` 0: none.
std::optional<std::string> issue_selection_orders(Runtime&, OrderCommand command, u16 target,
                                                  const std::optional<FixedVec3>& ground, bool queued);
// The same by a click: says so to the player, and the command is no longer armed.
void carry_out(Runtime&, OrderCommand command, u16 target, const std::optional<FixedVec3>& ground, bool queued);

}  // namespace zq::app
