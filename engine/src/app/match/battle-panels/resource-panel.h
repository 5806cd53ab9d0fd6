// The resource panel and the clock line over the battlefield, where a mod has them.
#pragma once

#include "base/numbers.h"

union SDL_Event;

namespace zq::app {

class Runtime;

void draw_resource_panel_overlay(Runtime&);
void draw_clock_line(Runtime&);
i32 clock_line_end(Runtime&);  // the row below it; 0 without one

// Drags the panel; a double click on a row follows that player. True when it took the event.
bool resource_panel_pointer(Runtime&, const SDL_Event& event, f32 x, f32 y);
bool resource_panel_f4_key(Runtime&);  // hides the panel and shows it again

}  // namespace zq::app
