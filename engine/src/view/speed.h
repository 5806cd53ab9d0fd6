// Speed: how fast a match runs, and where the program's time goes meanwhile.
#pragma once

#include "base/numbers.h"
#include "view/world-view.h"

namespace zq::sim::messages {
struct Hooks;
}

namespace zq::sim::speed {

struct Range {
  i32 min = 1, max = 20;
};

enum class Lock : u8 { none, on, off };
// What a line of chat asks of the speed.
struct LockLine {
  Lock mode = Lock::none;
  i32 low = 0, high = 0;
};

void format_message(char (&buffer)[100], i32 speed, const messages::Hooks& hooks);
LockLine read_lock_line(const char* text);

// Each answers the speed now set.
u16 set_speed(WorldView& view, i32 speed, const messages::Hooks& hooks, const Range& range);
u16 raise_speed(WorldView& view, const messages::Hooks& hooks, const Range& range);
u16 lower_speed(WorldView& view, const messages::Hooks& hooks, const Range& range);

}  // namespace zq::sim::speed

namespace zq::sim::profile {

enum class Category : u8 { sync, units, logic, render_static, render_stuff, render_fog, sfx, weapon, misc };

// `clock` counts milliseconds.
void accumulate(ProfileTimes& times, u32 clock, Category category);
// Answers the total of the window that ends.
u32 begin_window(ProfileTimes& times, u32 clock);

}  // namespace zq::sim::profile
