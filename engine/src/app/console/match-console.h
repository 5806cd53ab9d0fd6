// Match console: the console of the match that runs, and what its commands ask of the program.
#pragma once

#include "ui/console/console.h"

namespace zq::app {

class Runtime;

struct MatchConsole {
  ui::console::Console console;
};

ui::console::Console* match_console(Runtime&);  // null without a match

}  // namespace zq::app
