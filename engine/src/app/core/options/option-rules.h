// How options combine, what they imply, and what the rest of the program asks instead of reading them again.
#pragma once

#include "app/core/options/option-table.h"

namespace zq::app {

struct Extension;

struct OptionRequests {
  bool full_screen = false;
  bool automated = false;  // an extension runs the program by itself
};

// Throws the line of the first rule that is broken.
void apply_option_rules(Options& options, const ArgumentWalk& command_line, const OptionRequests& requests,
                        const Extension& extension);

}  // namespace zq::app
