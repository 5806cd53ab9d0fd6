// Match console: the console of the match that runs, and what its commands ask of the program.
#pragma once

#include <array>
#include <optional>

#include "ui/console/console.h"

namespace zq::app {

class Runtime;

// What commands have switched on stays so in the next match.
struct ConsoleDisplays {
  bool profile_bars = false;
  u32 contour_interval = 0, contour_phase = 0;  // in 1/256 of a height unit; interval 0: no lines
  std::optional<std::array<f32, 3>> light;      // on models
};

struct MatchConsole {
  ui::console::Console console;
  ConsoleDisplays displays;
};

ui::console::Console* match_console(Runtime&);  // null without a match
void release_match_console(Runtime&);           // with its match
ConsoleDisplays& console_displays(Runtime&);

}  // namespace zq::app
