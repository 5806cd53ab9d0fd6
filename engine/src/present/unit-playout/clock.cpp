/*
 * Turns ticks that arrive in bursts into a position that moves on smoothly. start_clock sets the
 * first position and samples. From then on run_clock moves the position at the rate chosen last
 * time, notes the new tick and picks the next rate from two rings of samples. position_at answers
 * for the time after an observation with that same rate, and for earlier times from the history.
 */
#include "present/unit-playout/clock.h"

#include <algorithm>

namespace zq::present::unit_playout {
namespace {

constexpr u32 arrival_window = 91, observation_window = 90, least_span = 30;  // ticks
constexpr i64 slowest = 0xC000, fastest = 0x18000, largest_step = 0x1000;
constexpr i64 longest_lag = 30 * one_tick;

i64 ceiling(const Clock& clock) { return clock.tick * one_tick + longest_lead; }

template <class Samples>
void forget_older(Samples& samples, u32 now, u32 window) {
  while (samples.count() >= 2 && now - samples.oldest().at >= window) samples.drop_oldest();
}

// How fast their ticks come, by the line that fits the arrivals best.
i64 estimate_rate(const Clock& clock, u32 now) {
  const auto& arrivals = clock.arrivals;
  const bool fresh = arrivals.count() >= 2 && now - arrivals.oldest().at < arrival_window;
  if (!fresh || arrivals.newest().at - arrivals.oldest().at < least_span) return one_tick;
  i64 sx = 0, sy = 0, sxx = 0, sxy = 0;
  for (u32 i = 0; i < arrivals.count(); ++i) {
    // Counting from the newest arrival keeps the sums small. Arrivals (0, 0) and (30, 45) give
    // below = 900 and above = 1350, a slope of 1.5.
    const i64 x = i64{arrivals[i].at} - arrivals.newest().at, y = i64{arrivals[i].tick} - arrivals.newest().tick;
    sx += x;
    sy += y;
    sxx += x * x;
    sxy += x * y;
  }
  const i64 count = arrivals.count(), below = count * sxx - sx * sx, above = count * sxy - sx * sy;
  const i64 slope = below > 0 ? std::clamp<i64>(above, 0, 2 * below) * one_tick / below : one_tick;
  return std::clamp(slope, slowest, fastest);
}

// Half a tick behind the line through all observations.
i64 target_position(const Clock& clock, u32 now, i64 rate) {
  // Observations are noted also when nothing new arrived, so the mean lies between the peaks and
  // the gaps of the bursts.
  i64 sum = 0;
  for (u32 i = 0; i < clock.observations.count(); ++i)
    sum += clock.observations[i].tick * one_tick - rate * clock.observations[i].at;
  const i64 mean = sum / std::max<i64>(clock.observations.count(), 1);
  const i64 newest = clock.tick * one_tick;
  return std::clamp(mean + now * rate - one_tick / 2, newest - longest_lead, newest + longest_lead);
}

// Answers whether the clock jumped.
bool choose_rate(Clock& clock, u32 now) {
  forget_older(clock.arrivals, now, arrival_window);
  forget_older(clock.observations, now, observation_window);
  const i64 estimate = estimate_rate(clock, now), target = target_position(clock, now, estimate);
  const i64 newest = clock.tick * one_tick;
  clock.estimate = static_cast<u32>(estimate);
  clock.target_offset = target - newest;
  // Too far behind to catch up by rate, so the position goes to the target at once.
  if (newest - clock.position > longest_lag) {
    clock.position = target;
    clock.rate = clock.estimate;
    ++clock.restarts;
    return true;
  }
  // A sixteenth of the error is made up per tick: one tick behind adds 0x1000, which is also the
  // largest change at once.
  i64 rate = std::clamp(estimate + (target - clock.position) / 16, slowest, fastest);
  rate = std::clamp(rate, clock.rate - largest_step, clock.rate + largest_step);
  // Within a tick of the ceiling the rate drops to the slowest regardless of largest_step, which
  // puts off a halt there.
  if (ceiling(clock) - clock.position < one_tick) rate = std::min(rate, slowest);
  clock.rate = static_cast<u32>(rate);
  return false;
}

}  // namespace

i64 local_time(FrameTime frame) { return frame.tick * one_tick + std::min<i64>(frame.fraction, one_tick); }

void start_clock(Clock& clock, i32 tick, u32 now) {
  clock = {};
  clock.active = true;
  clock.tick = clock.advanced_tick = clock.previous_tick = tick;
  clock.position = clock.frame_position = tick * one_tick;
  clock.started_at = now;
  clock.frame_time = now * one_tick;
  clock.observations.push({now, tick});
  clock.history.push({now, clock.position});
}

void run_clock(Clock& clock, i32 tick, u32 now, u32 elapsed) {
  clock.previous_tick = clock.tick;
  if (elapsed) {
    clock.advanced_tick = clock.tick;
    // Moves by the old rate and under the old ceiling, as position_at does for frames up to one
    // tick later, so after a single step the picture goes on where it was.
    clock.position = std::min(clock.position + i64{elapsed} * clock.rate, ceiling(clock));
  }
  if (tick > clock.tick) {
    clock.tick = tick;
    // One arrival for each tick here: a later one replaces it, so the fit sees distinct times.
    if (!clock.arrivals.empty() && clock.arrivals.newest().at == now)
      clock.arrivals.newest().tick = tick;
    else
      clock.arrivals.push({now, tick});
  }
  if (!elapsed) return;
  clock.observations.push({now, clock.tick});
  // Points from before a jump would make earlier frames slide across it.
  if (choose_rate(clock, now)) clock.history.clear();
  clock.history.push({now, clock.position});
}

i64 position_at(const Clock& clock, i64 time, u32 observed_at) {
  const i64 since = time - observed_at * one_tick;
  // Goes at most one tick past the observation, then waits for the next.
  if (since >= 0) return std::min(clock.position + (std::min(since, one_tick) * clock.rate >> 16), ceiling(clock));
  if (clock.history.empty()) return clock.position;
  for (u32 i = clock.history.count() - 1; i-- > 0;) {
    const HistoryPoint &from = clock.history[i], &to = clock.history[i + 1];
    const i64 start = from.at * one_tick;
    if (start > time) continue;
    return from.position + (to.position - from.position) * (time - start) / ((i64{to.at} - from.at) * one_tick);
  }
  return clock.history.oldest().position;
}

}  // namespace zq::present::unit_playout
