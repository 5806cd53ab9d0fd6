// The command line, read into `Options`.
#pragma once

#include "app/core/options/options.h"

namespace zq::app {

struct Extension;

// Throws one line when something is refused. Asked for help, it prints the usage and ends the program.
Options parse_options(int argument_count, char** arguments, const Extension& extension);

}  // namespace zq::app
