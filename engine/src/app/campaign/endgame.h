// The end of a game and its score.
#pragma once

namespace zq::app {

class Runtime;

void run_pending_ending(Runtime&);

}  // namespace zq::app
