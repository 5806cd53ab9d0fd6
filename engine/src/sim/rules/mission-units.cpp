// Mission units: placing them and running their scripts.
#include "sim/rules/mission-units.h"

#include "base/unwritten.h"

namespace zq::sim::mission_units {

// Holds the entry points for placing the units of a mission, running their scripts, timing late
// arrivals and removing units again. Each function passes its own name to unwritten and does
// nothing else. Most work on a world, spans of mission units and hooks, while the last one takes a
// Match.
bool create_mission_units(World&, std::span<const MissionUnit>, const Hooks&) { unwritten("create_mission_units"); }
void run_unit_script(Unit&, const char*, const CreatedUnits&, ScriptPoint&, const Hooks&) {
  unwritten("run_unit_script");
}
void run_map_unit_scripts(std::span<const MissionUnit>, const CreatedUnits&, ScriptPoint&, const Hooks&) {
  unwritten("run_map_unit_scripts");
}
Unit* find_script_unit(const CreatedUnits&, std::string_view, const Unit*) { unwritten("find_script_unit"); }
Unit* create_map_unit(World&, const MissionUnit&, u8, u16, const Hooks&) { unwritten("create_map_unit"); }
u32 pick_start_map_units(std::span<const MissionUnit>, u8, bool, std::span<const SideDef>, std::span<MapUnitPick>) {
  unwritten("pick_start_map_units");
}
u32 order_timed_map_units(std::span<const MissionUnit>, std::span<i32>) { unwritten("order_timed_map_units"); }
bool timed_map_unit_due(const MissionUnit&, u32) { unwritten("timed_map_unit_due"); }
// The span has a fixed extent, so the caller must hand over exactly player_count entries.
i32 timed_map_unit_player(const MissionUnit&, std::span<const i32, player_count>, i32) {
  unwritten("timed_map_unit_player");
}
u8 map_unit_owner(const MissionUnit&) { unwritten("map_unit_owner"); }
bool has_neutral_map_units(std::span<const MissionUnit>) { unwritten("has_neutral_map_units"); }
void kill_units_of_type(World&, u16, const Hooks&) { unwritten("kill_units_of_type"); }
void kill_all_units(World&, const Hooks&) { unwritten("kill_all_units"); }
// Both spans must hold player_count entries. The first and the last argument can be written
// through, the second is only read.
i32 move_computer_last(std::span<i32, player_count>, std::span<const u8, player_count>, i32&) {
  unwritten("move_computer_last");
}
}  // namespace zq::sim::mission_units

namespace zq::sim::match_runtime {

// Shares its name, and the text it passes on, with the function for a World above; that text alone
// does not tell the two apart.
bool create_mission_units(Match&, std::span<const data::campaign::MissionUnit>) { unwritten("create_mission_units"); }

}  // namespace zq::sim::match_runtime
