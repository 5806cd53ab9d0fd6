// The kill board over the battlefield: while the space key is held, or pinned with F4 or in the menu.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

bool match_has_kill_board(const Runtime&);  // campaigns have none
void draw_match_kill_board(Runtime&);
void toggle_kill_board_pin(Runtime&);
bool unpin_kill_board_at(Runtime&, f32 x, f32 y);  // a point of the canvas; false when it is not on a pinned board

}  // namespace zq::app
