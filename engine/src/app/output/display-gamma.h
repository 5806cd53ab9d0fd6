// The display's gamma, as the player set it.
#pragma once

namespace zq::app {

class Runtime;

void apply_saved_gamma(Runtime&);

}  // namespace zq::app
