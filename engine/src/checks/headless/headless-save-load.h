// Headless saving and loading: one run saves a match on its way, another goes on with it; both tell what they have.
#pragma once

namespace zq::app {

class Runtime;

void run_headless_saveload(Runtime&);

}  // namespace zq::app
