#include "data/mission-types.h"

#include <algorithm>
#include <array>

#include "base/ascii.h"

namespace zq::data::mission_types {
namespace {

struct Row {
  Kind kind = none;
  std::string_view name;
  u8 queue = 0, order = 0, kind_class = 0, mission = 0;
};

constexpr auto rows = [] {
  using namespace queue_flag;
  using namespace order_flag;
  using namespace class_flag;
  constexpr u8 not_in_older_games = 1;
  return std::to_array<Row>({
      {none, ""},
      {activate, "Activate", goes_first | keeps_queue, 0, keeps_weapon_targets},
      {air_strike, "AirStrike", 0, has_target | has_point},
      {air_to_air, "AirToAir", 0, has_target},
      {air_to_ground, "AirToGround", 0, has_target},
      {air_to_ground_hover, "AirToGroundHover", 0, has_target},
      {attack_chase, "Attack_Chase", attacks, has_target},
      {attack_kamikaze, "Attack_Kamikaze", 0, has_target | has_point},
      {attack_no_move, "Attack_NoMove", attacks, has_target},
      {attack_special, "AttackSpecial", attacks, has_target | has_point},
      {attack_unit_type, "AttackUType", survives_replacing},
      {be_carried, "BeCarried", survives_replacing | goes_first},
      {building_build, "BuildingBuild", survives_replacing | builds, build, builder},
      {build_weapon, "BuildWeapon", keeps_queue, build, secondary | builds_weapon},
      {capture, "Capture", 0, has_target},
      {cloak_off, "Cloak_Off", goes_first | keeps_queue, 0, keeps_weapon_targets},
      {cloak_on, "Cloak_On", goes_first | keeps_queue, 0, keeps_weapon_targets},
      {deactivate, "Deactivate", goes_first | keeps_queue, 0, keeps_weapon_targets},
      {follow_ground, "Follow_Ground", 0, has_target},
      {get_built, "GetBuilt", survives_replacing | goes_first, has_target},
      {ground_pickup, "Ground_Pickup", 0, has_target},
      {ground_unload, "Ground_Unload", 0, has_point},
      {guard_no_move, "Guard_NoMove", goes_first},
      {help_build, "HelpBuild", builds, has_target, builder},
      {make_selectable, "MakeSelectable", survives_replacing},
      {mobile_build, "MobileBuild", builds, build | has_point, builder},
      {move_ground, "Move_Ground", moves, has_point},
      {paralyze, "Paralyze", survives_replacing | goes_first},
      {park, "Park"},
      {patrol, "Patrol", moves | patrols, has_point},
      {queued_move, "QMove", 0, has_point},
      {queued_patrol, "QPatrol", 0, has_point},
      {reclaim, "Reclaim", 0, feature, builder},
      {reclaim_unit, "ReclaimUnit", 0, has_target, builder},
      {repair_patrol, "RepairPatrol", moves | patrols, has_point},
      {repair_unit, "RepairUnit", 0, has_target, builder},
      {repair_unit_no_move, "RepairUnitNoMove", 0, has_target},
      {resurrect, "Resurrect", 0, has_target},
      {self_destruct, "SelfDestruct", keeps_queue, 0, secondary},
      {self_destruct_fg, "SelfDestructFG"},
      {self_repair, "SelfRepair", survives_replacing, has_target, 0, not_in_older_games},
      {Kind::standby, "Standby", 0, 0, class_flag::standby},
      {standby_mine, "Standby_Mine", 0, 0, class_flag::standby, not_in_older_games},
      {standing_fire_order, "Standing_FireOrder", goes_first | keeps_queue, 0, keeps_weapon_targets},
      {standing_move_order, "Standing_MoveOrder", goes_first | keeps_queue, 0, keeps_weapon_targets},
      {stop, "Stop"},
      {suppress, "Suppress", patrols, has_point},
      {teleport, "Teleport", 0, has_target | has_point},
      {vtol_evade, "VTOL_Evade"},
      {vtol_follow, "VTOL_Follow", 0, has_target},
      {vtol_get_repaired, "VTOL_GetRepaired", 0, has_target},
      {vtol_help_build, "VTOL_HelpBuild", builds, has_target, builder},
      {vtol_land_if_can, "VTOL_LandIfCan", 0, has_point},
      {vtol_landing, "VTOL_Landing", 0, has_target | has_point},
      {vtol_mobile_build, "VTOL_MobileBuild", builds, build | has_point, builder},
      {vtol_move, "VTOL_Move", moves, has_point},
      {vtol_patrol, "VTOL_Patrol", moves | patrols, has_point},
      {vtol_pickup, "VTOL_Pickup", 0, has_target},
      {vtol_reclaim, "VTOL_Reclaim", 0, feature, builder},
      {vtol_reclaim_unit, "VTOL_ReclaimUnit", 0, has_target, builder},
      {vtol_repair_patrol, "VTOL_RepairPatrol", moves | patrols, has_point},
      {vtol_repair_unit, "VTOL_RepairUnit", 0, has_target, builder},
      {vtol_seek_attack, "VTOL_SeekAttack", 0, has_target | has_point},
      {vtol_seek_guard, "VTOL_SeekGuard", 0, has_target | has_point},
      {vtol_standby, "VTOL_Standby", 0, 0, class_flag::standby},
      {vtol_unload, "VTOL_Unload", 0, has_point},
      {wait, "Wait", survives_replacing},
      {wait_for_attack, "WaitForAttack", survives_replacing, has_target},
  });
}();
static_assert(rows.size() == mission_type_count);

constexpr auto names = [] {
  std::array<std::string_view, mission_type_count> all;
  for (std::size_t i = 0; i < all.size(); ++i) all[i] = rows[i].name;
  return all;
}();

constexpr auto kind_flags = [] {
  std::array<u32, mission_type_count> all{};
  for (const Row& row : rows) all[row.kind] = row.queue | row.order << 8 | row.kind_class << 16 | row.mission << 24;
  return all;
}();

constexpr bool before(std::string_view a, std::string_view b) {
  return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                      [](char x, char y) { return base::lower(x) < base::lower(y); });
}
static_assert(std::ranges::is_sorted(names, before));
static_assert(std::ranges::is_sorted(rows, {}, &Row::kind) && rows.back().kind == mission_type_count - 1,
              "rows stand in the order of `Kind`");

}  // namespace

std::span<const std::string_view, mission_type_count> registered_names() { return names; }
std::span<const u32, mission_type_count> order_kind_flags() { return kind_flags; }

u8 index_for_name(std::string_view name) {
  name = name.substr(0, name.find('\0'));
  const auto place = std::ranges::lower_bound(names, name, before);
  return place == names.end() || before(name, *place) ? 0 : static_cast<u8>(place - names.begin());
}

u32 mission_flags(u8 kind) { return kind < mission_type_count ? kind_flags[kind] >> 24 : 0; }

}  // namespace zq::data::mission_types
