#include "audio/music/music-timers.h"

#include <algorithm>

namespace zq::audio {

MixerTimers MusicTimers::table() {
  MixerTimers table;
  table.user = this;
  table.schedule = [](void* user, u32 period, void (*callback)(void*), void* argument) {
    auto& self = *static_cast<MusicTimers*>(user);
    auto& timers = self.timers_;
    const auto free = std::find_if(timers.begin(), timers.end(), [](const Timer& timer) { return timer.period == 0; });
    if (free == timers.end()) return no_timer;
    *free = {std::max(period, 1u), self.now_, callback, argument};
    return static_cast<i32>(free - timers.begin());
  };
  table.cancel = [](void* user, i32 timer) {
    auto& timers = static_cast<MusicTimers*>(user)->timers_;
    if (timer >= 0 && timer < static_cast<i32>(timers.size())) timers[static_cast<std::size_t>(timer)] = {};
  };
  return table;
}

void MusicTimers::tick(u32 now) {
  now_ = now;
  for (Timer& timer : timers_) {
    if (timer.period == 0 || now - timer.last < timer.period) continue;
    timer.last = now;
    timer.callback(timer.argument);  // may cancel this timer, and start others
  }
}

}  // namespace zq::audio
