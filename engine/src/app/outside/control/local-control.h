// The control channel: other programs on this machine that steer this one. All of this does nothing unless an option
// has asked for it.
#pragma once

#include "base/numbers.h"
#include "sim/match-runtime/match-listeners.h"

namespace zq::sim::match_runtime {
struct EventHooks;
}

namespace zq::app {

class Runtime;
struct LocalControlState;

void start_local_control(Runtime&);  // throws when the channel can't be opened
// Before each frame: answers requests, carries out lifecycle commands, and ends the program after a quit.
void poll_local_control(Runtime&);
void answer_local_control(Runtime&);  // the first half of that: what is asked for waits until the game goes on
void apply_local_control_orders(Runtime&, u64 tick);  // the tick has been counted and is about to run
void forget_local_control_match(const sim::match_runtime::Match*,
                                LocalControlState*);  // before it is destroyed: the next may lie at the same address

// Where an observer of the running match puts its hooks, so that the channel keeps hearing of its units.
sim::match_runtime::EventHooks* local_control_downstream_hooks(Runtime&);

}  // namespace zq::app
