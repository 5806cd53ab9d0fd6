/*
 * Works out how long to wait between frames. `begin_paced_frame` settles when the frame started,
 * and `end_paced_frame` counts on from there to the next due time and returns the wait; both share
 * the anchor and the count in `FramePacer`. The remaining functions choose the rate and judge how
 * long a frame may take.
 */
#include "app/core/clocks/frame-pacer.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include "base/measures.h"

namespace zq::app::frame_pacing {
namespace {

constexpr u64 most_counted_frames = 999'999;

u64 settle(FramePacer& pacer, u64 now_ns, u64 due_ns) {
  if (due_ns > now_ns) return due_ns - now_ns;
  // Late: the next frame starts at once and is counted from here, so that no burst follows.
  pacer.anchor_ns = now_ns;
  pacer.frames_since_anchor = 0;
  return 0;
}

}  // namespace

u64 steady_now_ns() {
  return static_cast<u64>(
      std::chrono::duration_cast<std::chrono::nanoseconds>(std::chrono::steady_clock::now().time_since_epoch())
          .count());
}

// Multiplying before dividing keeps the error under a nanosecond: at 60 a second, frame 3 is due
// after 50'000'000, not three times 16'666'666. The rate must not be 0.
u64 paced_frame_due(u64 start_ns, u64 frame_index, u32 rate) { return start_ns + frame_index * ns_in_second / rate; }

u64 next_clock_unit_middle(u64 now_ns) {
  const u64 ms = now_ns / ns_in_ms;
  const u32 gone = static_cast<u32>(ms * idle_rate) % 1000;  // thousandths of the unit, whose clock has 32 bits
  // At 40 ms, 200 thousandths of the unit are gone, so 1300 remain to the next middle: 43.3 ms
  // more, at 83.3 ms.
  return ms * ns_in_ms + (1500 * ns_in_ms - gone * ns_in_ms) / idle_rate;
}

u64 begin_paced_frame(FramePacer& pacer, u64 now_ns) {
  pacer.frame_start_ns = now_ns;
  if (pacer.rate && pacer.anchored) {
    const u64 due = paced_frame_due(pacer.anchor_ns, pacer.frames_since_anchor, pacer.rate);
    // A wake less than one period late still counts from the due time, so small delays don't add
    // up. An early or later wake sets a new anchor.
    if (now_ns >= due && now_ns - due < ns_in_second / pacer.rate) return pacer.frame_start_ns = due;
  }
  pacer.anchor_ns = now_ns;
  pacer.frames_since_anchor = 0;
  pacer.anchored = true;
  return now_ns;
}

u64 end_paced_frame(FramePacer& pacer, u64 now_ns, u32 rate) {
  const bool same_run = pacer.anchored && pacer.rate == rate;
  const u64 base = pacer.anchored ? pacer.frame_start_ns : now_ns;
  pacer.rate = rate;
  if (!rate) return 0;
  if (rate == idle_rate) {
    pacer.anchor_ns = next_clock_unit_middle(base);
    pacer.frames_since_anchor = 0;
    return settle(pacer, now_ns, pacer.anchor_ns);
  }
  if (!same_run) {
    pacer.anchor_ns = base;
    pacer.frames_since_anchor = 0;
  } else if (pacer.frames_since_anchor > most_counted_frames) {
    // Moving the anchor along bounds the product in `paced_frame_due` without shifting the
    // schedule by as much as a nanosecond.
    pacer.anchor_ns = paced_frame_due(pacer.anchor_ns, pacer.frames_since_anchor, rate);
    pacer.frames_since_anchor = 0;
  }
  ++pacer.frames_since_anchor;
  return settle(pacer, now_ns, paced_frame_due(pacer.anchor_ns, pacer.frames_since_anchor, rate));
}

u32 paced_frame_rate(u32 limit, const FrameActivity& activity) {
  if (activity.any()) return limit;
  return limit ? std::min(limit, idle_rate) : idle_rate;
}

u32 vsync_frame_cap(f32 refresh_hz) {
  constexpr f32 highest = 1001;
  // Written as a negation so that a NaN also counts as unknown. Below, 59.94 and 60 both give 59.
  if (!(refresh_hz > 0)) return 0;
  return std::max(static_cast<u32>(std::ceil(std::min(highest, refresh_hz))) - 1, idle_rate);
}

u32 capped_frame_rate(u32 rate, u32 cap) {
  // 0 means no limit on either side, so a plain minimum would lift the other's limit.
  if (!cap) return rate;
  return rate ? std::min(rate, cap) : cap;
}

u64 frame_budget_ns(u32 rate) { return rate ? ns_in_second / rate : ns_in_tick; }

u64 frame_allowance_ns(u32 rate, FrameWait wait) {
  return frame_budget_ns(rate) + (wait == FrameWait::events ? 2'000'000 : 500'000);
}

f64 scroll_distance(u8 speed, u64 elapsed_ns) {
  constexpr f64 farthest = 128;
  const f64 ticks = static_cast<f64>(elapsed_ns) * idle_rate / ns_in_second;
  // At most 128 pixels a tick, and no more after a stall: speed 50 over 4 ticks gives 128, not
  // 200.
  return std::min(farthest * std::min(1.0, ticks), speed * ticks);
}

}  // namespace zq::app::frame_pacing
