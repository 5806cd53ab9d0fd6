// Speed: one step of speed and one mark of the profile.
#include "sim/rules/speed.h"

#include "base/unwritten.h"

namespace zq::sim::speed {

void format_message(char (&)[100], i32, const messages::Hooks&) { unwritten("format_message"); }
LockLine read_lock_line(const char*) { unwritten("read_lock_line"); }
u16 set_speed(World&, i32, const messages::Hooks&, const Range&) { unwritten("set_speed"); }
u16 raise_speed(World&, const messages::Hooks&, const Range&) { unwritten("raise_speed"); }
u16 lower_speed(World&, const messages::Hooks&, const Range&) { unwritten("lower_speed"); }
}  // namespace zq::sim::speed

namespace zq::sim::profile {

void accumulate(ProfileTimes&, u32, Category) { unwritten("accumulate"); }
u32 begin_window(ProfileTimes&, u32) { unwritten("begin_window"); }

}  // namespace zq::sim::profile
