// Armed commands: what the next click on the battlefield does.
#pragma once

#include <cstddef>
#include <string_view>

#include "app/match/placing/build-tool.h"
#include "data/order-command.h"

namespace zq::app {

class Runtime;

struct CommandState {
  u16 build_type = 0;          // of an armed building
  u16 builder_type = 0;        // whose page offered it
  bool snapped_point = false;  // the order's point was moved onto what lies nearby
  BuildToolState tool;
};

CommandState& command_state(Runtime&);

using sim::gameplay_input::OrderCommand;
OrderCommand armed_command(const Runtime&);  // `click` when nothing is armed
void arm_command(Runtime&, OrderCommand command);
inline bool command_armed(const Runtime& runtime) { return armed_command(runtime) != OrderCommand::click; }

// A press on an order button of the side column; false for other gadgets.
bool press_match_command_button(Runtime&, std::size_t gadget);
// By the name of its button, such as "MOVE". With `toggle` an armed command is taken back. False for what the
// selected units can't do.
bool arm_match_command(Runtime&, std::string_view name, bool toggle);
bool match_command_lit(Runtime&, std::size_t gadget);

bool queueing(Runtime&);               // Shift is held
void reset_match_command(Runtime&);    // disarms, with the building that was to be placed
void finish_issued_command(Runtime&);  // the command stays armed while Shift is held

}  // namespace zq::app
