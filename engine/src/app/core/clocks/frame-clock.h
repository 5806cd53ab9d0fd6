// Frame clock: the times of the program's frames, and where they went.
#pragma once

#include <optional>

#include "app/core/clocks/frame-pacer.h"
#include "app/core/clocks/frame-stats.h"
#include "app/core/clocks/tick-presentation.h"

namespace zq::app {

class Runtime;

// Where the time of frames went, in nanoseconds since it was last cleared.
struct FrameProfile {
  u64 simulation = 0;
  u64 render = 0;  // all of the processor's drawing, with the two that follow
  u64 fog = 0, hud = 0;
  u64 upload = 0, present = 0;
};

// Adds the time until it goes.
class ProfileSpan {
 public:
  explicit ProfileSpan(u64& sum) : sum_(sum), began_(frame_pacing::steady_now_ns()) {}
  ProfileSpan(const ProfileSpan&) = delete;
  ProfileSpan& operator=(const ProfileSpan&) = delete;
  ~ProfileSpan() { sum_ += frame_pacing::steady_now_ns() - began_; }

 private:
  u64& sum_;
  u64 began_;
};

// Nanoseconds of the steady clock where nothing else is said. How far between two ticks the frame stands is in
// `RunState::tick_alpha`.
struct FrameClock {
  frame_pacing::FramePacer pacer;
  frame_pacing::TickPresentation presentation;
  frame_pacing::FrameStatsWindow stats;
  frame_pacing::FrameWait wait = frame_pacing::FrameWait::precise;  // how the last frame's rest passed
  u32 rate = 0;                                                     // chosen for the next frame
  bool vertical_sync = false;

  u64 frame_time = 0;
  bool frame_time_fresh = false;  // taken by `begin_loop_frame`, not yet by the frame
  u64 loop_frame_begin = 0, previous_loop_frame_begin = 0;
  u64 last_input = 0;  // 0: none yet

  // Frames of a film or a check come at times of their own.
  std::optional<u64> fixed_time;
  u32 fixed_rate = 0;

  // Steps of 1/120 second by which the readout of resources eases.
  std::optional<u64> ease_anchor;
  std::optional<u32> pending_eases;

  u32 units_drawn = 0, units_between_ticks = 0;  // in this frame
  FrameProfile profile;
  bool stats_shown = false;  // over the battlefield
};

FrameClock& frame_clock(Runtime&);
u64 frame_clock_ns(const FrameClock&);
u64 frame_clock_milliseconds(Runtime&);
bool ticks_make_time(Runtime&);  // a check's match takes each frame for one tick, whatever the time

u32 take_readout_eases(FrameClock&);
void note_frame_measure(FrameClock&, frame_pacing::FrameMeasure measure, u64 since_ns);

}  // namespace zq::app
