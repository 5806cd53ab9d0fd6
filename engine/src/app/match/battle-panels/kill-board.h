// The kill board over the battlefield: while the space key is held, or pinned with F4.
#pragma once

#include "base/geometry.h"

namespace zq {
struct WorldView;
}
namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

class Runtime;

void draw_match_kill_board(Runtime&);
Rect32 kill_board_on_picture(Runtime&);  // of the battlefield; empty while the board is hidden
void toggle_kill_board_pin(WorldView*);

}  // namespace zq::app
