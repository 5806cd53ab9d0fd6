// The end of a match without waiting for it: its clock is turned by hand, and whatever can be hurried is.
#pragma once

namespace zq::app {

class Runtime;

// Darkens the battlefield under the title of the outcome, until the match is left.
void step_outcome_to_end_screen(Runtime&);

// False when the screen is left before its panel shows, or never comes to it.
bool step_end_screen_to_panel(Runtime&);

}  // namespace zq::app
