// Match time: how far the clock of the match is, and what holds it.
#pragma once

#include "base/game-loop.h"
#include "base/measures.h"

namespace zq::app {

class Runtime;

inline constexpr u32 match_clock_scale = ticks_a_second;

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
base::game_loop::Timing saved_match_timing(Runtime&);
void set_pause_flag(base::game_loop::Timing& timing, bool paused);

}  // namespace zq::app
