// Renderer ladder check: the running program meets each failure of a renderer that it knows, and carries on.
#pragma once

namespace zq::app {

class Runtime;

// All trials, or those that `--render-fault` names. Throws std::runtime_error at the first failure. A machine that
// can't run them gives the exit code 77.
void check_renderer_ladder(Runtime&);

}  // namespace zq::app
