// Frame pacer: when the next frame is due, at which rate, and how long one may take.
#pragma once

#include "base/numbers.h"

namespace zq::app::frame_pacing {

inline constexpr u32 idle_rate = 30;

u64 steady_now_ns();

// Frames are counted from an anchor, so that the rounding of one period never adds up.
struct FramePacer {
  u64 anchor_ns = 0;
  u64 frames_since_anchor = 0;
  u64 frame_start_ns = 0;  // when the frame was due, if it woke within one period after that
  u32 rate = 0;            // frames a second, 0 for no limit
  bool anchored = false;

  bool operator==(const FramePacer&) const = default;
};

u64 paced_frame_due(u64 start_ns, u64 frame_index, u32 rate);
// The middle of the next unit of the match's clock, of which a second has 30.
u64 next_clock_unit_middle(u64 now_ns);

u64 begin_paced_frame(FramePacer& pacer, u64 now_ns);          // the frame's start
u64 end_paced_frame(FramePacer& pacer, u64 now_ns, u32 rate);  // nanoseconds to wait

// Without any of these, frames come at the idle rate.
struct FrameActivity {
  bool match_running = false;
  bool view_moved = false;
  bool input_recent = false;
  bool unattended = false;

  bool any() const { return match_running || view_moved || input_recent || unattended; }
};
u32 paced_frame_rate(u32 limit, const FrameActivity& activity);
u32 vsync_frame_cap(f32 refresh_hz);  // just below the display's rate; 0 when that is unknown
u32 capped_frame_rate(u32 rate, u32 cap);

enum class FrameWait : u8 { precise, events };
u64 frame_budget_ns(u32 rate);
u64 frame_allowance_ns(u32 rate, FrameWait wait);  // what a frame may take before it counts as late

// How far the view scrolls, in map pixels.
f64 scroll_distance(u8 speed, u64 elapsed_ns);

}  // namespace zq::app::frame_pacing
