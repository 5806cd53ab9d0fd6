// Mission records: what a map description places before a match begins.
#pragma once

#include <string>

#include "base/numbers.h"

namespace zq::data::campaign {

// Bits of MissionUnit::unit_flags above the initial group.
enum MissionUnitFlag : u8 {
  mission_unit_group = 0xF,
  mission_unit_critical = 1 << 4,
  mission_unit_ai_ignore = 1 << 5,
  mission_unit_ai_priority_target = 1 << 6,
  mission_unit_immune = 1 << 7,
};

struct MissionUnit {
  std::string unit_name;        // its type
  std::string ident;            // how scripts call it
  std::string initial_mission;  // its script
  i32 x = 0, y = 0, z = 0;      // 16.16 world units
  i16 angle = 0;                // 65,536 to the turn
  i16 health_percent = 100;
  i32 creation_countdown = 0;  // seconds; above 0 it comes later
  i16 build_priority = 0;
  u8 player = 1;  // 1 to 10, 11 neutral
  u8 unit_flags = 0;
};

enum class StartKind : i32 { none, player };
struct StartEntry {
  StartKind kind = StartKind::none;
  i32 number = 0;  // of the player, from 0
  i16 x = 0, z = 0;
};

struct FeaturePlacement {
  std::string name;
  i32 x = 0, z = 0;  // plots
};

}  // namespace zq::data::campaign
