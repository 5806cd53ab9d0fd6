// Frame run: a headless skirmish drawn frame by frame on a clock of its own, to prove that drawing neither disturbs
// the match nor differs from run to run.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

struct FrameRunSummary {
  u64 frames = 0;
  std::size_t frames_between_ticks = 0;
  u64 world_digest = 0, frames_digest = 0;
};
FrameRunSummary run_headless_frames(Runtime&, u64 ticks, u32 frames_a_second);  // prints it, too

// The match alone: neither where the view stands nor how the pace of frames went is in it.
u64 frame_run_digest(Runtime&);

}  // namespace zq::app
