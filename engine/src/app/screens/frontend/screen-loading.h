// Loading a screen, and composing its picture.
#pragma once

#include "ui/screens/screen.h"

namespace zq::present::world_renderer {
struct Surface;
}

namespace zq::app {

class Runtime;

void load(Runtime&, Screen);
void rebuild_surface(Runtime&);
present::world_renderer::Surface frame_without_cursor(Runtime&);
// One pass of the front end's states.
void run_frontend_states(Runtime&);

}  // namespace zq::app
