// Match clock: turns the time that passes into ticks of the match, and tells when one goes wrong.
#pragma once

#include <string_view>

#include "base/game-loop.h"

namespace zq::app {

class Runtime;

inline constexpr u32 match_clock_scale = 30;  // ticks a second

// Bounds that the players agreed on for the speed of the game.
struct SpeedLock {
  bool on = false;
  i32 low = 0, high = 0;
};

struct MatchClock {
  base::game_loop::Timing timing;
  bool paused = false;  // by the game itself
  bool held = false;    // while a saved game is put back, or a scene is prepared

  SpeedLock speed_lock;

  MatchClock();
};

MatchClock& match_clock(Runtime&);
u32 clock_milliseconds(Runtime&);
// What the extensions say of the session, and whether the player only watches, as bits of `ExtensionState`.
unsigned current_extension_state(const Runtime&);

// Whether time counts for the match. It does not in menus, after the outcome, and while a lone player pauses.
bool match_clock_steps(Runtime&);
base::game_loop::Timing saved_match_timing(Runtime&);

// One tick of this machine's match, for extensions that take over the step.
void run_own_tick(Runtime&);
// Runs the ticks that are due, five at most. A tick that fails is reported, and the next frame tries again.
void advance_match_clock(Runtime&, u32 now_ms);
void report_match_tick_error(Runtime&, std::string_view message);

// One tick, whatever the time. Throws what goes wrong in it.
void step_match_simulation(Runtime&);

}  // namespace zq::app
