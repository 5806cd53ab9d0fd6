/*
 * Gives access to the match clock kept in the runtime, derives milliseconds from it or from the
 * steady clock, and makes the copy of its timing that is saved.
 */
#include "app/core/clocks/match-time.h"

#include "app/core/clocks/frame-pacer.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"

namespace zq::app {
namespace {

constexpr u32 clock_precision = 53;

}  // namespace

MatchClock::MatchClock() {
  timing.precision = clock_precision;
  base::game_loop::reset_mode_timing(timing, true);
}

MatchClock& match_clock(Runtime& runtime) { return runtime.match_clock.make(); }

u32 clock_milliseconds(Runtime& runtime) {
  // With a fixed clock, time advances only as ticks do, whatever the real time between them.
  if (runtime.options.fixed_clock) return match_clock(runtime).timing.tick * ms_in_tick;
  // The cast keeps the low 32 bits, so the count wraps after about 49.7 days.
  return static_cast<u32>(frame_pacing::steady_now_ns() / ns_in_ms);
}

void set_pause_flag(base::game_loop::Timing& timing, bool paused) {
  constexpr u16 flag = base::game_loop::Timing::paused;
  timing.flags = static_cast<u16>((timing.flags & ~flag) | (paused ? flag : 0));
}

base::game_loop::Timing saved_match_timing(Runtime& runtime) {
  base::game_loop::Timing timing = match_clock(runtime).timing;
  // The game's own pause is written into the copy alone; the live timing keeps its flags.
  if (runtime.match) set_pause_flag(timing, match_clock(runtime).paused);
  return timing;
}

}  // namespace zq::app
