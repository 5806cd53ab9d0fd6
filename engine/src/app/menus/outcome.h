// The outcome of a match, told to the player.
#pragma once

namespace zq::app {

class Runtime;

void present_match_outcome(Runtime&);
void finish_match_outcome(Runtime&);

}  // namespace zq::app
