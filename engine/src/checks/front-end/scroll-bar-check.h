// Scroll bar check: operates the lists of the menus and their scroll bars as a player would.
#pragma once

namespace zq::app {

class Runtime;

// Says on the standard output what held; throws what didn't.
void check_scroll_bars(Runtime&);

}  // namespace zq::app
