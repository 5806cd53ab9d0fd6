// What the players have seen, forgotten when a match begins, is loaded, or shows the player other things.
#pragma once

namespace zq::app {

class Runtime;

// Nothing without a match, or in one whose map lacks what sight is worked out from.
void reset_match_sight(Runtime&, bool clear_explored);

}  // namespace zq::app
