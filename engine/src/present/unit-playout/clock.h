// Playout clock: shows the ticks of a player at another machine evenly, however unevenly they arrive.
// Times and rates have 16 fraction bits; a time counts ticks.
#pragma once

#include "present/unit-playout/ring.h"

namespace zq::present::unit_playout {

struct FrameTime {
  u32 tick = 0, fraction = 0;  // 65,536 to the next tick
};
i64 local_time(FrameTime frame);

struct ClockSample {
  u32 at = 0;    // tick here
  i32 tick = 0;  // tick there
};
struct HistoryPoint {
  u32 at = 0;
  i64 position = 0;
};

inline constexpr i64 one_tick = 0x10000;
inline constexpr i64 longest_lead = 12 * one_tick;  // that is shown beyond what is known

struct Clock {
  bool active = false;
  i32 tick = 0;           // newest that arrived
  i32 advanced_tick = 0;  // what that was before the last observation that moved the clock
  i64 position = 0;       // what is shown, at the last observation
  u32 rate = one_tick;    // ticks there for each one here
  u32 estimate = one_tick;
  i64 target_offset = 0;
  u32 started_at = 0, restarts = 0;
  i64 frame_position = 0, frame_time = 0;  // of the last frame that was drawn
  i32 previous_tick = 0;
  Ring<ClockSample, 128> arrivals, observations;
  Ring<HistoryPoint, 8> history;
};

void start_clock(Clock& clock, i32 tick, u32 now);
void run_clock(Clock& clock, i32 tick, u32 now, u32 elapsed);
i64 position_at(const Clock& clock, i64 time, u32 observed_at);  // what is shown at a time here

}  // namespace zq::present::unit_playout
