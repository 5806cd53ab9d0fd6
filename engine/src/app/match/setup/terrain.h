// The ground of a match: its features, heights, deposits of metal, and what can be seen over it.
#pragma once

namespace zq::app {

class Runtime;

// The second comes when all kinds of unit are read, as these leave features behind. Both throw, saying why.
void load_match_terrain(Runtime&);
void link_match_terrain(Runtime&);

}  // namespace zq::app
