// Console lines: the clock, and the line that tells that the debug keys are on. Both go onto the battlefield.
#pragma once

#include <optional>

#include "base/numbers.h"

namespace zq::formats::fnt {
struct Font;
}

namespace zq::app {

class Runtime;

const formats::fnt::Font* console_clock_font(Runtime&);  // null: there is none
std::optional<i32> console_clock_pen_row(Runtime&);      // of the battlefield's picture; none while no clock shows
i32 debug_status_row(const formats::fnt::Font& font);    // of the classic screen
void draw_console_lines(Runtime&);                       // the clock and the status

}  // namespace zq::app
