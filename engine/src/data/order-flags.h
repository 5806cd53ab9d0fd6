// Order flags: what an order remembers in bits. Those that are true of all orders of its kind come with the kind.
#pragma once

#include "base/numbers.h"

namespace zq::data::mission_types {

namespace queue_flag {
constexpr u8 issued = 0x01, moves = 0x02, survives_replacing = 0x04, builds = 0x08, patrols = 0x10;
constexpr u8 goes_first = 0x20, keeps_queue = 0x40, attacks = 0x80;
}  // namespace queue_flag
namespace order_flag {
constexpr u8 build = 0x01, has_target = 0x02, has_point = 0x04, feature = 0x08, latest = 0x10, acknowledge = 0x20;
constexpr u8 transient = 0x40, patrol_cloned = 0x80;
}  // namespace order_flag
namespace class_flag {
constexpr u8 keeps_weapon_targets = 0x01, standby = 0x02, secondary = 0x04, builds_weapon = 0x08, builder = 0x10;
constexpr u8 target_seen = 0x20, told_script = 0x40, finished = 0x80;
}  // namespace class_flag

}  // namespace zq::data::mission_types
