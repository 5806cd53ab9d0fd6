#include "data/mission-types.h"

#include <algorithm>

#include "base/ascii.h"

namespace zq::data::mission_types {
namespace {

constexpr std::string_view names[mission_type_count] = {
    "",
    "Activate",
    "AirStrike",
    "AirToAir",
    "AirToGround",
    "AirToGroundHover",
    "Attack_Chase",
    "Attack_Kamikaze",
    "Attack_NoMove",
    "AttackSpecial",
    "AttackUType",
    "BeCarried",
    "BuildingBuild",
    "BuildWeapon",
    "Capture",
    "Cloak_Off",
    "Cloak_On",
    "Deactivate",
    "Follow_Ground",
    "GetBuilt",
    "Ground_Pickup",
    "Ground_Unload",
    "Guard_NoMove",
    "HelpBuild",
    "MakeSelectable",
    "MobileBuild",
    "Move_Ground",
    "Paralyze",
    "Park",
    "Patrol",
    "QMove",
    "QPatrol",
    "Reclaim",
    "ReclaimUnit",
    "RepairPatrol",
    "RepairUnit",
    "RepairUnitNoMove",
    "Resurrect",
    "SelfDestruct",
    "SelfDestructFG",
    "SelfRepair",
    "Standby",
    "Standby_Mine",
    "Standing_FireOrder",
    "Standing_MoveOrder",
    "Stop",
    "Suppress",
    "Teleport",
    "VTOL_Evade",
    "VTOL_Follow",
    "VTOL_GetRepaired",
    "VTOL_HelpBuild",
    "VTOL_LandIfCan",
    "VTOL_Landing",
    "VTOL_MobileBuild",
    "VTOL_Move",
    "VTOL_Patrol",
    "VTOL_Pickup",
    "VTOL_Reclaim",
    "VTOL_ReclaimUnit",
    "VTOL_RepairPatrol",
    "VTOL_RepairUnit",
    "VTOL_SeekAttack",
    "VTOL_SeekGuard",
    "VTOL_Standby",
    "VTOL_Unload",
    "Wait",
    "WaitForAttack",
};

constexpr bool before(std::string_view a, std::string_view b) {
  return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                      [](char x, char y) { return base::lower(x) < base::lower(y); });
}
static_assert(std::is_sorted(std::begin(names), std::end(names), before));
static_assert(names[capture] == "Capture" && names[move_ground] == "Move_Ground" && names[stop] == "Stop" &&
              names[vtol_move] == "VTOL_Move" && names[wait_for_attack] == "WaitForAttack");

}  // namespace

std::span<const std::string_view, mission_type_count> registered_names() { return names; }

u8 index_for_name(std::string_view name) {
  name = name.substr(0, name.find('\0'));
  const auto* place = std::lower_bound(std::begin(names), std::end(names), name, before);
  return place == std::end(names) || before(name, *place) ? 0 : static_cast<u8>(place - names);
}

u32 mission_flags(u8 kind) {
  return kind < mission_type_count && (names[kind] == "Standby_Mine" || names[kind] == "SelfRepair") ? 1 : 0;
}

}  // namespace zq::data::mission_types
