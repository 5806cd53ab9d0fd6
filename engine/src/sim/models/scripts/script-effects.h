// Script effects: what can be told of a script without running it.
#pragma once

#include <span>

#include "base/numbers.h"

namespace zq::sim::script_vm {

// The script at `entry` sets its arguments to constants and returns: who has no use for the answer need not ask.
bool only_answers(std::span<const u32> code, u32 entry);

}  // namespace zq::sim::script_vm
