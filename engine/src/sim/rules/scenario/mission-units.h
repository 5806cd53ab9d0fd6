// Mission units: what stands on a map from the start or comes later, and the small scripts it is given.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "base/numbers.h"
#include "data/order-command.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::data::campaign {
struct MissionUnit;
}

namespace zq::sim::mission_units {

using data::campaign::MissionUnit;

constexpr u8 neutral_owner = 11;

// One entry for each mission unit, none where no unit was made.
struct CreatedUnits {
  const MissionUnit* units = nullptr;
  Unit** created = nullptr;
  u32 count = 0;
};

// Where a script stands, in whole world units. It goes on from command to command and from unit to unit.
struct ScriptPoint {
  f32 x = 0, z = 0;
};

struct MapUnitPick {
  i32 index = 0;  // of the mission unit
  u16 slot = 0;   // 0 for any free one
};

using OrderCategory = gameplay_input::OrderCommand;

struct Hooks {
  void* user = nullptr;
  const UnitDef* (*find_definition)(void* user, const char* name) = nullptr;
  u16 (*type_id)(void* user, const char* name) = nullptr;
  Player* (*player_record)(void* user, u32 player) = nullptr;  // null when nobody plays there
  void (*report)(void* user, const char* text) = nullptr;
  void (*fit_position)(void* user, const UnitDef& def, FixedVec3& position) = nullptr;
  Unit* (*create_unit)(void* user, u8 player, u16 type, const FixedVec3& position, bool finished, u32 life_stage,
                       u16 slot) = nullptr;
  bool (*has_ground_runtime)(void* user, const Unit& unit) = nullptr;
  u8 (*order_kind)(void* user, OrderCategory category, Unit& unit, Unit* target, const FixedVec3* point) = nullptr;
  u8 (*kind_for_name)(void* user, const char* name) = nullptr;
  void (*issue_order)(void* user, u8 kind, bool queued, Unit& unit, Unit* target, const FixedVec3* point, i32 a,
                      i32 b) = nullptr;
  void (*carry)(void* user, Unit& unit, Unit& carrier, i32 a, i32 b) = nullptr;
  void (*disable_scenario)(void* user) = nullptr;
  void (*kill)(void* user, Unit& unit, u8 cause) = nullptr;
};

// False only when the table of created units cannot be allocated.
bool create_mission_units(World& world, std::span<const MissionUnit> units, const Hooks& hooks);
void run_unit_script(Unit& unit, const char* script, const CreatedUnits& created, ScriptPoint& point,
                     const Hooks& hooks);
void run_map_unit_scripts(std::span<const MissionUnit> units, const CreatedUnits& created, ScriptPoint& point,
                          const Hooks& hooks);
Unit* find_script_unit(const CreatedUnits& created, std::string_view name, const Unit* after);
Unit* create_map_unit(World& world, const MissionUnit& unit, u8 player, u16 slot, const Hooks& hooks);

// Each answers how many places of `picks` or `indices` it filled; both have one for each unit.
u32 pick_start_map_units(std::span<const MissionUnit> units, u8 player, bool neutral, std::span<const SideDef> sides,
                         std::span<MapUnitPick> picks);
u32 order_timed_map_units(std::span<const MissionUnit> units, std::span<i32> indices);

bool timed_map_unit_due(const MissionUnit& unit, u32 tick);
// -1 for none.
i32 timed_map_unit_player(const MissionUnit& unit, std::span<const i32, player_count> player_map, i32 player);
u8 map_unit_owner(const MissionUnit& unit);
bool has_neutral_map_units(std::span<const MissionUnit> units);

void kill_units_of_type(World& world, u16 type, const Hooks& hooks);
void kill_all_units(World& world, const Hooks& hooks);

// The computer player with the highest start position changes places with the human that has a higher one.
// Answers -1 without a computer player.
i32 move_computer_last(std::span<i32, player_count> start_positions, std::span<const u8, player_count> controllers,
                       i32& current);

}  // namespace zq::sim::mission_units
