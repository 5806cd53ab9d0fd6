// Entering and leaving the view of a match.
#pragma once

namespace zq::app {

class Runtime;

void enter_match_view(Runtime&);  // shows the match that has just been built
void leave_match(Runtime&);       // back to the menus' music; the caller opens a screen
void teardown_match(Runtime&);    // releases the match and all that belongs to it

}  // namespace zq::app
