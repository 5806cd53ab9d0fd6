// Orders to the selected units: what a command means for each of them at the unit or the ground under the pointer.
#pragma once

#include <optional>
#include <string>

#include "sim/orders/selection/gameplay-input.h"

namespace zq::app {

class Runtime;

using sim::gameplay_input::OrderCommand;

// The name of the orders that were given, to be shown to the player; empty when there were none. `target` 0: none.
std::string issue_selection_orders(Runtime&, OrderCommand command, u16 target, const std::optional<FixedVec3>& ground,
                                   bool queued);
// The same order given again to the end of the queue takes the first one back: then this answers true.
bool cancels_queued_command(Runtime&, u16 unit, OrderCommand command, u16 target,
                            const std::optional<FixedVec3>& ground, bool queued);
void issue_resume_or_repair_from(Runtime&, u16 builder, u16 unit, bool queued);

void handle_match_left_click(Runtime&, f32 x, f32 y, i32 clicks);

// With a ground point it is an order there, else at what lies under the pointer.
void handle_match_right_press(Runtime&, f32 x, f32 y, std::optional<bool> queue,
                              const std::optional<FixedVec3>& ground);

}  // namespace zq::app
