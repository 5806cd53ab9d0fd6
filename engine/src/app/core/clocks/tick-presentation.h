// Tick presentation: how far between two ticks of the match a frame is drawn.
#pragma once

#include "base/numbers.h"

namespace zq::base::game_loop {
struct Timing;
}

namespace zq::app::frame_pacing {

// What the match's clock did in a frame.
struct FrameTicks {
  bool show_settled = false;  // as the last tick left it
  i32 due_ticks = 0;
  u32 stepped_ticks = 0;
  bool paced_at_thirty = false;  // frames then show the ticks themselves
};

struct TickPresentation {
  f32 alpha = 1;     // 0 the tick before, 1 the last one
  bool held = true;  // at 1, until a tick comes in its time
};

// Between two ticks the answer never goes back.
f32 next_presentation_alpha(TickPresentation& shown, const base::game_loop::Timing& timing, const FrameTicks& ticks,
                            u64 now_ns);

}  // namespace zq::app::frame_pacing
