/*
 * Keeps the recent moments of trouble in a small array and answers true when a third falls within
 * the window: a minute for device resets, ten seconds for slow frames.
 */
#include "app/drawing/renderer/records/fault-watches.h"

#include <algorithm>
#include <utility>

#include "base/measures.h"

namespace zq::app::render_policy {
namespace {

// Keeps what happened within the window. True at the third, and then the count starts again.
bool third_within(std::array<u64, 3>& times, u32& count, u64 now, u64 window) {
  const auto end = std::remove_if(times.begin(), times.begin() + count,
                                  [&](u64 time) { return time > now || now - time >= window; });
  // At most two are left, since a third sets the count to zero, so the next write stays inside the
  // array.
  count = static_cast<u32>(end - times.begin());
  times[count++] = now;
  if (count < times.size()) return false;
  count = 0;
  return true;
}

}  // namespace

bool note_device_reset(ResetWatch& watch, u64 now_ms) {
  constexpr u64 window_ms = 60'000;
  return third_within(watch.times, watch.count, now_ms, window_ms);
}

bool note_present(StallWatch& watch, u64 now_ns, u64 took_ns) {
  constexpr u64 second = ns_in_second;
  // A frame of exactly two seconds is not counted.
  if (took_ns <= 2 * second || !third_within(watch.times, watch.count, now_ns, 10 * second)) return false;
  return !std::exchange(watch.told, true);
}

}  // namespace zq::app::render_policy
