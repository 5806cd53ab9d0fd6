// Frame rate: how many frames there were in the last second.
#pragma once

#include "base/numbers.h"

namespace zq::ui::services {

struct FrameRate {
  i32 accumulated = 0;  // milliseconds of the second that is being counted
  i32 last = 0;         // when the last frame came
  i32 frames = 0;
  i32 rate = 0;
};

// Once a frame. Answers the rate.
inline i32 frame_rate_sample(FrameRate& counter, u32 now_ms) {
  constexpr i32 second = 1000;
  counter.accumulated += static_cast<i32>(now_ms) - counter.last;
  counter.last = static_cast<i32>(now_ms);
  ++counter.frames;
  if (counter.accumulated > 2 * second) {  // after a gap the next frame ends the second
    counter.accumulated = second;
  } else if (counter.accumulated > second) {
    counter.rate = counter.frames;
    counter.frames = 0;
    counter.accumulated -= second;
  }
  return counter.rate;
}

}  // namespace zq::ui::services
