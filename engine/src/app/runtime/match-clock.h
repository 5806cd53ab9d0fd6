// The match's clock: turns the time that passes into ticks, and reports what goes wrong in them.
#pragma once

#include <string_view>

#include "base/game-loop.h"

namespace zq::app {

class Runtime;

struct MatchClock {
  MatchClock() { timing.precision = 53; }

  base::game_loop::Timing timing;
  bool held = false;  // while a saved game is restored or a scene prepared
};

MatchClock& match_clock(Runtime&);
void start_match_clock(Runtime&, bool network);  // from tick 0, at the speed that the player has chosen

// Milliseconds; of a run on a fixed clock those of the tick that it has reached.
u32 clock_milliseconds(const Runtime&);
bool match_running(const Runtime&);  // a match is open
unsigned current_extension_state(Runtime&);
bool match_clock_steps(Runtime&);  // and neither paused, over nor held

// Runs the ticks that are due at the reading `now` of the clock, at most five.
void advance_match_clock(Runtime&, u32 now);

// One tick, whatever the time. Throws what goes wrong.
void step_match_simulation(Runtime&);

// On the error stream; a message that repeats comes now and then only.
void report_match_tick_error(Runtime&, std::string_view message);

}  // namespace zq::app
