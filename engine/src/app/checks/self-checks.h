// Self-checks: runs in which the program plays itself and judges what it sees and hears.
#pragma once

namespace zq::app {

class Runtime;

// Carries out the check that the options ask for. False when they ask for none; throws what went wrong.
bool run_self_check(Runtime&);

}  // namespace zq::app
