// Kinds of orders: the names by which definitions, missions and saved games call them, and what each kind is like.
#pragma once

#include <span>
#include <string_view>

#include "base/numbers.h"

namespace zq::data::mission_types {

constexpr u8 mission_type_count = 68;

// Sorted without regard to case. A kind of order is a place in this list; place 0 is empty and means none.
std::span<const std::string_view, mission_type_count> registered_names();

// The same places by name.
enum Kind : u8 {
  none,
  activate,
  air_strike,
  air_to_air,
  air_to_ground,
  air_to_ground_hover,
  attack_chase,
  attack_kamikaze,
  attack_no_move,
  attack_special,
  attack_unit_type,
  be_carried,
  building_build,
  build_weapon,
  capture,
  cloak_off,
  cloak_on,
  deactivate,
  follow_ground,
  get_built,
  ground_pickup,
  ground_unload,
  guard_no_move,
  help_build,
  make_selectable,
  mobile_build,
  move_ground,
  paralyze,
  park,
  patrol,
  queued_move,
  queued_patrol,
  reclaim,
  reclaim_unit,
  repair_patrol,
  repair_unit,
  repair_unit_no_move,
  resurrect,
  self_destruct,
  self_destruct_fg,
  self_repair,
  standby,
  standby_mine,
  standing_fire_order,
  standing_move_order,
  stop,
  suppress,
  teleport,
  vtol_evade,
  vtol_follow,
  vtol_get_repaired,
  vtol_help_build,
  vtol_land_if_can,
  vtol_landing,
  vtol_mobile_build,
  vtol_move,
  vtol_patrol,
  vtol_pickup,
  vtol_reclaim,
  vtol_reclaim_unit,
  vtol_repair_patrol,
  vtol_repair_unit,
  vtol_seek_attack,
  vtol_seek_guard,
  vtol_standby,
  vtol_unload,
  wait,
  wait_for_attack,
};

// 0 for a name that nobody registered. Reads `name` up to its first zero byte.
u8 index_for_name(std::string_view name);

// What an order remembers in bits. Those that are true of all orders of its kind come with the kind.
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

// By kind: byte 0 is for the queue, 1 for the order, 2 for its class; byte 3 are the mission flags.
std::span<const u32, mission_type_count> order_kind_flags();

// 1 for the kinds that older saved games do not count, else 0.
u32 mission_flags(u8 kind);

}  // namespace zq::data::mission_types
