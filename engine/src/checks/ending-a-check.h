// Ending a check from outside, before it is done: it stops within a moment, and as failed.
#pragma once

namespace zq::app {

// From here on a signal ends the program at once. A check leaves nothing behind that has to be put in order.
void end_check_at_signals();
// Throws when somebody has closed the window. What the checks do and look at by themselves never waits in SDL's queue.
void end_check_when_closed();

}  // namespace zq::app
