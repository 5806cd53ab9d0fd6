// Kinds of orders: the names by which definitions, missions and saved games call them.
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

// 1 for the kinds that older saved games do not count, else 0.
u32 mission_flags(u8 kind);

}  // namespace zq::data::mission_types
