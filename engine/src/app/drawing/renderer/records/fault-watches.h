// Fault watches: troubles of a renderer that count only when they come three times within a short while.
#pragma once

#include <array>

#include "base/numbers.h"

namespace zq::app::render_policy {

// Resets of the device in the last minute.
struct ResetWatch {
  std::array<u64, 3> times{};  // milliseconds
  u32 count = 0;
};
bool note_device_reset(ResetWatch& watch, u64 now_ms);  // true at the third, and the count starts again

// Frames that took more than two seconds to show, in the last ten.
struct StallWatch {
  std::array<u64, 3> times{};  // nanoseconds
  u32 count = 0;
  bool told = false;
};
bool note_present(StallWatch& watch, u64 now_ns, u64 took_ns);  // true at the third, once in a run

// The moment at which a frame shows.
struct FrameSample {
  bool idle_waiting = false;  // the main loop waits for events
  bool shown = false;
  bool recently_interrupted = false;  // by a change of the window
  bool settling = false;              // a match has just begun
};
constexpr bool steady_frame(const FrameSample& frame) {
  return frame.shown && !frame.idle_waiting && !frame.recently_interrupted && !frame.settling;
}

}  // namespace zq::app::render_policy
