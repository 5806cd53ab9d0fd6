/*
 * Chooses which clock a frame goes by. A fixed time, once set, replaces the steady clock; with the
 * fixed clock option but no such time, the milliseconds come from `clock_milliseconds` instead.
 */
#include "app/core/clocks/frame-clock.h"

#include <utility>

#include "app/core/clocks/match-time.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"

namespace zq::app {

using namespace frame_pacing;

FrameClock& frame_clock(Runtime& runtime) { return runtime.frame_clock.make(); }

u64 frame_clock_ns(const FrameClock& clock) { return clock.fixed_time.value_or(steady_now_ns()); }

bool ticks_make_time(Runtime& runtime) { return runtime.options.fixed_clock && !frame_clock(runtime).fixed_time; }

u64 frame_clock_milliseconds(Runtime& runtime) {
  return ticks_make_time(runtime) ? clock_milliseconds(runtime) : frame_clock(runtime).frame_time / 1'000'000;
}

// Taking empties the store, so a second call before new steps are set gets 1.
u32 take_readout_eases(FrameClock& clock) { return std::exchange(clock.pending_eases, std::nullopt).value_or(1); }

void note_frame_measure(FrameClock& clock, FrameMeasure measure, u64 since_ns) {
  // Measures real time even under a fixed time, so `since_ns` must come from `steady_now_ns`.
  note_frame_measure(clock.stats, measure, steady_now_ns() - since_ns);
}

}  // namespace zq::app
