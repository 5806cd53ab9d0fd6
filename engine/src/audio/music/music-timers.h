// Music timers: calls back every so many units of a clock that counts 30 to the second.
#pragma once

#include <array>

#include "audio/mixer-hosts.h"

namespace zq::audio {

class MusicTimers {
 public:
  static constexpr u32 units_a_second = 30;

  MixerTimers table();  // valid as long as this
  void tick(u32 now);   // the clock's reading; it may wrap

 private:
  struct Timer {
    u32 period = 0;  // 0: free
    u32 last = 0;
    void (*callback)(void* argument) = nullptr;
    void* argument = nullptr;
  };
  std::array<Timer, 10> timers_;
  u32 now_ = 0;
};

}  // namespace zq::audio
