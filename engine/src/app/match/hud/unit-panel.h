// Unit panel: the bottom bar tells what is selected, what the pointer shows, and what a building would cost.
#pragma once

namespace zq::app {

class Runtime;

void draw_unit_panel(Runtime&);

}  // namespace zq::app
