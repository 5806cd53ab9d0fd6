/*
 * Lends the mixer plain functions that add and remove timers in this object's table.
 */
#include "audio/music/music-timers.h"

#include <algorithm>

namespace zq::audio {

MusicTimers::MusicTimers(const platform::Clock& clock) : clock_{clock} {
  constexpr u32 units_a_second = 30;
  clock_set_rate(clock_, timers_, units_a_second);
}

MixerTimers MusicTimers::table() {
  MixerTimers table;
  table.user = this;
  table.schedule = [](void* user, u32 period, void (*callback)(void*), void* argument) {
    auto& self = *static_cast<MusicTimers*>(user);
    // A period of 0 becomes 1, and one above INT32_MAX is cut to it, since the cast would
    // otherwise turn it negative.
    const i32 units = static_cast<i32>(std::clamp<u32>(period, 1, INT32_MAX));
    const i32 timer = timers_add(self.timers_, self.clock_, units, argument, callback);
    return timer == platform::TimerTable::none ? no_timer : timer;
  };
  table.cancel = [](void* user, i32 timer) { timers_remove(static_cast<MusicTimers*>(user)->timers_, timer); };
  return table;
}

}  // namespace zq::audio
