// Profile bars: what the last frame's time went to, over the battlefield.
#pragma once

namespace zq::app {

class Runtime;

void draw_profile_bars(Runtime&);  // while the console has them on

}  // namespace zq::app
