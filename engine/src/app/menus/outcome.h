// The outcome of a match, told to the player.
#pragma once

namespace zq::app {

class Runtime;

void present_match_outcome(Runtime&);
void finish_match_outcome(Runtime&);
bool outcome_title_shown(const Runtime&);

}  // namespace zq::app
