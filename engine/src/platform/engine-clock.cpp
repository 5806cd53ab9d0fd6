/*
 * Turns the host's milliseconds into units of a chosen rate and runs a fixed table of timers by
 * them. Time passes for the timers only when timers_tick is called, directly or through
 * timers_add; callbacks run inside that call. A new rate empties the table, because the periods in
 * it were counted in the old units.
 */
#include "platform/engine-clock.h"

#include <algorithm>
#include <utility>

#include "base/game-loop.h"
#include "platform/processes/threads.h"

namespace zq::platform {

Clock host_clock() {
  return {nullptr, [](void*) { return tick_ms(); }, [](void*, u32 milliseconds) { sleep_ms(milliseconds); }};
}

u32 clock_now(const EngineClock& clock) {
  return base::game_loop::scaled_clock(clock.clock.tick(clock.clock.user), clock.rate);
}

void clock_set_rate(EngineClock& clock, TimerTable& timers, u32 rate) {
  clock.rate = rate;
  timers_reset(timers, clock);
}

void timers_reset(TimerTable& timers, const EngineClock& clock) {
  timers = {};
  timers.last = clock_now(clock);
}

void timers_tick(TimerTable& timers, const EngineClock& clock) {
  const u32 now = clock_now(clock), elapsed = now - std::exchange(timers.last, now);  // huge when the clock starts over
  for (TimerTable::Slot& slot : timers.slots) {
    // Counted in 64 bits, since `elapsed` can be larger than an i32 holds: 100 left less 250
    // passed gives 0.
    if (slot.period >= 0) slot.remaining = static_cast<i32>(std::max<i64>(i64{slot.remaining} - elapsed, 0));
  }
  // Every slot is counted down before the first callback, which may change the table.
  for (TimerTable::Slot& slot : timers.slots) {
    if (slot.period < 0 || slot.remaining > 0) continue;
    slot.remaining = INT32_MAX;  // not due again if it adds a timer
    slot.callback(slot.user);
    // The full period starts again and lateness is dropped: a timer of 100 called 30 late is next
    // due 100 from now, not 70. The period is read afresh, as the callback may have refilled this
    // slot.
    slot.remaining = slot.period;
  }
}

i32 timers_add(TimerTable& timers, const EngineClock& clock, i32 period, void* user, void (*callback)(void* user)) {
  // Brings `last` up to now; otherwise the new timer would be charged for time that passed before
  // it was added.
  timers_tick(timers, clock);
  const auto free = std::ranges::find_if(timers.slots, [](const TimerTable::Slot& slot) { return slot.period < 0; });
  if (free == timers.slots.end()) return TimerTable::none;
  ++timers.added;
  *free = {callback, user, period, period};
  return static_cast<i32>(free - timers.slots.begin());
}

bool timers_remove(TimerTable& timers, i32 slot) {
  // A slot that was freed before still answers true.
  if (slot < 0 || slot >= timers.added || slot >= std::ssize(timers.slots)) return false;
  timers.slots[static_cast<std::size_t>(slot)].period = TimerTable::none;
  return true;
}

}  // namespace zq::platform
