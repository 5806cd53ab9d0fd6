// The status panel at the foot of the battlefield, shown while the space key is held.
#pragma once

namespace zq::app {

class Runtime;

void draw_status_panel(Runtime&);

}  // namespace zq::app
