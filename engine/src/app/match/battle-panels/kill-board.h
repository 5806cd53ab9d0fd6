// The kill board over the battlefield: while the space key is held, or pinned with F4.
#pragma once

namespace zq::app {

class Runtime;

void draw_match_kill_board(Runtime&);
void toggle_kill_board_pin(Runtime&);

}  // namespace zq::app
