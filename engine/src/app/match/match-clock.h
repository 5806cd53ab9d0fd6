// Match clock: turns the time that passes into ticks of the match, and tells when one goes wrong.
#pragma once

#include <string_view>

#include "app/core/clocks/match-time.h"

namespace zq::app {

class Runtime;

// What the extensions say of the session, and whether the player only watches, as bits of `ExtensionState`.
unsigned current_extension_state(const Runtime&);

// Whether time counts for the match. It does not in menus, after the outcome, and while a lone player pauses.
bool match_clock_steps(Runtime&);

// One tick of this machine's match, for extensions that take over the step.
void run_own_tick(Runtime&);
// Runs the ticks that are due, five at most. A tick that fails is reported, and the next frame tries again.
void advance_match_clock(Runtime&, u32 now_ms);
void report_match_tick_error(Runtime&, std::string_view message);

// One tick, whatever the time. Throws what goes wrong in it.
void step_match_simulation(Runtime&);

}  // namespace zq::app
