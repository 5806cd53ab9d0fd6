// The pointer over a match: what lies under it, and what a press begins.
#pragma once

namespace zq::app {

class Runtime;

void pick_cursor_unit(Runtime&, bool pressed);

}  // namespace zq::app
