// Render tiers check: in each tier the window shows what the processor works out that it should.
#pragma once

namespace zq::app {

class Runtime;

// Throws std::runtime_error at the first failure. A machine that can't run it gives the exit code 77.
void check_render_tiers(Runtime&);

}  // namespace zq::app
