// Self-checks: runs in which the program plays itself and judges what it sees and hears.
#pragma once

namespace zq::app {

class Runtime;

inline constexpr int check_skipped_code = 77;  // the exit code of a check that this machine can't run

// From here on a signal ends the program at once: a check waits for no event.
void end_at_signals();
// Carries out the check that the options ask for. False when they ask for none; throws what went wrong.
bool run_self_check(Runtime&);

}  // namespace zq::app
