// The pages of the side column: orders, and what the selected unit can build.
#pragma once

namespace zq::app {

class Runtime;

void apply_match_hud_for_selection(Runtime&);  // opens the page of the primary unit

}  // namespace zq::app
