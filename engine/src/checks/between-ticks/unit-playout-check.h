// The unit playout check: units of another machine move evenly, and nothing else changes by it.
#pragma once

namespace zq::app {

class Runtime;

// Throws std::runtime_error with the first thing that is wrong.
void check_unit_playout(Runtime&);

}  // namespace zq::app
