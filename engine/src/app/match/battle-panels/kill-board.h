// The kill board over the battlefield: while the space key is held, or pinned with F4.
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

void draw_match_kill_board(Runtime&);
void toggle_kill_board_pin(WorldView*);

}  // namespace zq::app
