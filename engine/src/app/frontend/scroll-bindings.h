// Scroll bars of the front end and of the match's panels.
#pragma once

namespace zq::app {

class Runtime;

void tick_scroll_bars(Runtime&);

}  // namespace zq::app
