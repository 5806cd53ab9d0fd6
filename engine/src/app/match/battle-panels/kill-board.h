// The kill board over the battlefield: while the space key is held, or pinned with F4 or in the menu.
#pragma once

#include "base/numbers.h"

namespace zq {
struct WorldView;
}
namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

class Runtime;

bool match_has_kill_board(sim::match_runtime::Match*);  // campaigns have none
void draw_match_kill_board(Runtime&);
void toggle_kill_board_pin(WorldView*);
bool unpin_kill_board_at(Runtime&, f32 x, f32 y);  // a point of the canvas; false when it is not on a pinned board

}  // namespace zq::app
