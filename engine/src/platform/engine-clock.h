// Engine clock: the host's milliseconds in units of one's own choice, and ten timers that go by them.
#pragma once

#include <array>

#include "base/numbers.h"

namespace zq::platform {

struct Clock {
  void* user = nullptr;
  u32 (*tick)(void* user) = nullptr;  // milliseconds
  void (*sleep)(void* user, u32 milliseconds) = nullptr;
};
Clock host_clock();

struct EngineClock {
  Clock clock;
  u32 rate = 0;  // units a second
};
u32 clock_now(const EngineClock& clock);
inline u32 clock_rate(const EngineClock& clock) { return clock.rate; }

struct TimerTable {
  static constexpr i32 none = -1;
  struct Slot {
    void (*callback)(void* user) = nullptr;
    void* user = nullptr;
    i32 period = none;  // 0: with every tick
    i32 remaining = 0;
  };
  std::array<Slot, 10> slots;
  i32 added = 0;  // since the last reset
  u32 last = 0;   // the clock at the last tick
};

void clock_set_rate(EngineClock& clock, TimerTable& timers, u32 rate);  // which ends all timers
void timers_reset(TimerTable& timers, const EngineClock& clock);
// Calls those that are due, each once however late it is. They may add and remove timers.
void timers_tick(TimerTable& timers, const EngineClock& clock);
// Ticks first. Answers the slot, or `none` when all are taken.
i32 timers_add(TimerTable& timers, const EngineClock& clock, i32 period, void* user, void (*callback)(void* user));
bool timers_remove(TimerTable& timers, i32 slot);

}  // namespace zq::platform
