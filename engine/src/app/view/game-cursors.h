// The game's own pointer.
#pragma once

namespace zq::app {

class Runtime;

void tick_and_draw_cursor(Runtime&);

}  // namespace zq::app
