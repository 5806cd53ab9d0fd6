// Game loop: turns the time that passes into ticks of the match, 30 a second at normal speed.
#pragma once

#include <array>
#include <string_view>

#include "base/numbers.h"

namespace zq::base::game_loop {

// A scaled clock counts ticks, 0 to 4,294,967, and starts again when milliseconds * rate leaves 32 bits.
constexpr u32 scaled_clock(u32 ms, u32 rate) { return ms * rate / 1000; }
constexpr bool scaled_clock_before(u32 a, u32 b) { return b - a - 1 < 2147482; }
constexpr u32 scaled_clock_elapsed(u32 a, u32 b) { return a >= b ? a - b : a - b + 4294967; }  // from b to a

enum class LoopError : u8 {
  none,
  fraction_not_finite,
  bad_precision,
  steps_out_of_range,
  pending_below_zero,
  capture_path_not_terminated,
  capture_rate_zero
};
std::string_view loop_error_text(LoopError error);

// How far a player's machine has come. Only those that play from elsewhere count.
struct PeerClock {
  u8 present = 0;  // 1 when the player record is in use
  u8 kind = 0;     // 3 is a player on another machine
  i16 live = 0;    // not 0 when the slot counts
  i32 tick = 0;
};

struct Timing {
  static constexpr u16 paused = 1, held_back = 2, slowed_down = 4;  // bits of `flags`

  u32 precision = 0;  // significant bits of the clock's arithmetic, 53 or 64

  // From here to `flags` in saved games.
  u32 last_clock = 0;    // scaled clock at the last update
  i32 due_ticks = 0;     // to run after the last update, 0 to 5
  i32 elapsed = 0;       // scaled clock between the last two updates
  f32 fraction = 0;      // of a tick, carried to the next update
  u32 tick = 0;          // the caller adds 1 for each tick that it runs
  u16 chosen_speed = 0;  // see `normal_speed`
  u16 speed = 0;         // 1 to chosen_speed, lower while the machine can't keep up
  i16 pace_counter = 0;  // up with frames that asked too much, down with all others
  u16 flags = 0;

  std::array<PeerClock, 10> peers;  // in the order of the players
  u16 slowest_peer = 0;             // its index; 256 more when the last update found one
  u32 peer_lag = 0;                 // ticks that the slowest peer is behind
};

// One step of the clock. `now` is a scaled clock.
LoopError update_timing(Timing& timing, u32 now);
void reset_mode_timing(Timing& timing, bool reset_speeds);

// Keeps a network game from running on while the others are silent.
struct LagGuard {
  u32 last_step_ms = 0;
  bool active = false;
  u32 started_ms = 0;
};
enum class LagStep : u8 { proceed, hold, gap_began, gap_ended };
LagStep lag_guard_step(LagGuard& guard, u32 limit_ms, u32 now_ms, u32 silence_ms);

}  // namespace zq::base::game_loop
