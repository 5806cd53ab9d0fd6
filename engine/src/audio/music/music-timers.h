// Music timers: calls back every so many units of a clock that counts 30 to the second.
#pragma once

#include "audio/mixer/mixer-hosts.h"
#include "platform/engine-clock.h"

namespace zq::audio {

class MusicTimers {
 public:
  explicit MusicTimers(const platform::Clock& clock = platform::host_clock());

  MixerTimers table();  // valid as long as this
  void tick() { timers_tick(timers_, clock_); }

 private:
  platform::EngineClock clock_;
  platform::TimerTable timers_;
};

}  // namespace zq::audio
