#include "base/game-loop.h"

#include <cmath>

#include "base/exact/extended.h"
#include "base/measures.h"

namespace zq::base::game_loop {
namespace {

using game_math::Extended;
using game_math::to_extended;

// Ticks. Beyond the tolerated lag the game waits for the slowest peer: it slows down evenly, and would stand still at
// `standstill_lag`, but from the hopeless one on it keeps creeping.
constexpr i32 tolerated_lag = 899, hopeless_lag = 3572, standstill_lag = 3600;
constexpr i32 most_ticks = 5;  // in one frame

// So many frames on balance lower the speed by one, or raise it again.
constexpr i16 frames_to_slow_down = 11, frames_to_speed_up = 101;

constexpr u8 remote_player = 3;  // `PeerClock::kind`
constexpr u16 found_now = 256;   // in `Timing::slowest_peer`

void find_slowest_peer(Timing& timing) {
  if (timing.slowest_peer / found_now == 1) timing.slowest_peer %= found_now;
  i32 lowest = static_cast<i32>(timing.tick);
  for (u16 i = 0; i < timing.peers.size(); ++i) {
    const PeerClock& peer = timing.peers[i];
    if (peer.present != 1 || peer.kind != remote_player || peer.live == 0 || peer.tick >= lowest) continue;
    lowest = peer.tick;
    timing.slowest_peer = static_cast<u16>(found_now + i);
  }
  timing.peer_lag = timing.tick - static_cast<u32>(lowest);
}

// Ticks for each unit of the scaled clock.
Extended tick_rate(Timing& timing) {
  const auto precision = static_cast<game_math::Precision>(timing.precision);
  const Extended rate = multiply(to_extended(i32{timing.speed}), to_extended(0.1), precision);
  timing.flags &= ~Timing::held_back;
  if (static_cast<i32>(timing.peer_lag) <= tolerated_lag) return rate;

  timing.flags |= Timing::held_back;
  const i32 left = standstill_lag - static_cast<i32>(timing.peer_lag);
  const Extended hold =
      timing.peer_lag > u32{hopeless_lag}
          ? to_extended(0.01)
          : multiply(to_extended(left), to_extended(1.0 / (standstill_lag - tolerated_lag - 1)), precision);
  return multiply(hold, rate, precision);
}

// Cuts what one frame may run, and lowers the speed of a game that keeps asking for more.
void pace(Timing& timing) {
  const bool paused = timing.flags & Timing::paused;
  const bool over_budget = timing.due_ticks > most_ticks;
  if (timing.due_ticks < 0 || paused) timing.due_ticks = 0;
  if (paused) return;
  if (over_budget) {
    timing.due_ticks = most_ticks;
    if (++timing.pace_counter < frames_to_slow_down) return;
    timing.pace_counter = 0;
    if (timing.speed >= 2) --timing.speed;
  } else {
    if (--timing.pace_counter > -frames_to_speed_up) return;
    timing.pace_counter = 0;
    if (timing.speed < timing.chosen_speed) ++timing.speed;
  }
}

}  // namespace

std::string_view loop_error_text(LoopError error) {
  switch (error) {
    case LoopError::none:
      return "none";
    case LoopError::fraction_not_finite:
      return "the clock's carried fraction is not finite";
    case LoopError::bad_precision:
      return "the clock's precision is neither 53 nor 64 significand bits";
    case LoopError::steps_out_of_range:
      return "the clock's accumulated steps leave the 64-bit range";
    case LoopError::pending_below_zero:
      return "the clock's pending steps are below zero";
    case LoopError::capture_path_not_terminated:
      return "the capture path is not terminated";
    case LoopError::capture_rate_zero:
      return "the capture rate is zero";
  }
  return "unknown loop error";
}

LoopError update_timing(Timing& timing, u32 now) {
  if (!std::isfinite(timing.fraction)) return LoopError::fraction_not_finite;
  timing.elapsed = static_cast<i32>(now - timing.last_clock);
  timing.last_clock = now;
  timing.flags &= ~Timing::slowed_down;
  if (timing.speed < timing.chosen_speed) timing.flags |= Timing::slowed_down;
  if (timing.precision != 53 && timing.precision != 64) return LoopError::bad_precision;

  find_slowest_peer(timing);
  // In software, so that no setting of the processor changes how a match is paced.
  const auto precision = static_cast<game_math::Precision>(timing.precision);
  const Extended passed = multiply(to_extended(timing.elapsed), tick_rate(timing), precision);
  const f64 steps = to_double(add(passed, to_extended(f64{timing.fraction}), precision));
  const f64 whole = std::floor(steps);
  if (!(whole >= -0x1p63 && whole < 0x1p63)) return LoopError::steps_out_of_range;
  timing.due_ticks = static_cast<i32>(static_cast<i64>(whole));
  timing.fraction = static_cast<f32>(steps - whole);

  pace(timing);
  return LoopError::none;
}

void reset_mode_timing(Timing& timing, bool reset_speeds) {
  if (reset_speeds) timing.chosen_speed = timing.speed = normal_speed;
  timing.fraction = 0;
}

LagStep lag_guard_step(LagGuard& guard, u32 limit_ms, u32 now_ms, u32 silence_ms) {
  if (limit_ms == 0 || silence_ms < limit_ms) {
    if (!guard.active) return LagStep::proceed;
    guard.active = false;
    return LagStep::gap_ended;
  }
  if (!guard.active) {
    guard = {now_ms, true, now_ms};
    return LagStep::gap_began;
  }
  if (now_ms - guard.last_step_ms < limit_ms) return LagStep::hold;
  guard.last_step_ms = now_ms;
  return LagStep::proceed;
}

}  // namespace zq::base::game_loop
