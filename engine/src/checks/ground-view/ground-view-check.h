// The ground view check: one battle undrawn, from above and from the ground must be one battle, and be seen.
#pragma once

namespace zq::app {

class Runtime;

void check_ground_view(Runtime&);  // throws std::runtime_error

}  // namespace zq::app
