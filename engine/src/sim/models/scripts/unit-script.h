// Unit script: which script a unit runs for what happens to it, and the values that scripts read and set.
#pragma once

#include <array>

#include "base/numbers.h"
#include "data/match-rules-view.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/models/scripts/script-vm.h"

namespace zq::formats::cob {
struct CobProgram;
}

namespace zq::sim::unit_script {

// The order matters: these numbers index the table of engine calls, and the weapon functions are
// reached by adding a slot to the primary one. Likewise the three move rates must directly follow
// stop_moving.
enum class ScriptFunction : u8 {
  create,
  killed,
  activate,
  deactivate,
  start_building,
  stop_building,
  start_moving,
  stop_moving,
  move_rate_1,
  move_rate_2,
  move_rate_3,
  set_speed,
  set_direction,
  set_sfx_occupy,
  query_build_info,
  query_nano_piece,
  query_primary,
  query_secondary,
  query_tertiary,
  aim_from_primary,
  aim_from_secondary,
  aim_from_tertiary,
  aim_primary,
  aim_secondary,
  aim_tertiary,
  fire_primary,
  fire_secondary,
  fire_tertiary,
  sweet_spot,
  hit_by_weapon,
  take_damage,
  target_cleared,
  rock_unit,
  set_max_reload_time,
  transport_pickup,
  transport_drop,
  begin_transport,
  end_transport,
  query_transport,
  query_landing_pad
};
// Must equal the number of enumerators above, as it sizes both the call table and FunctionIndices.
inline constexpr u32 function_count = 40;

// A script that is only started waits for a later tick of its machine; at_once gives it a first
// run inside the call.
enum class ScriptRun : u8 { start_only = 0, at_once = 1 };

struct EngineCall {
  ScriptFunction function;
  const char* name;
  u8 kind;  // 0 bare, 1 with arguments, 2 a query that answers in the script's locals
  u8 argument_count;
  ScriptRun run;
};

struct ScriptArgs {
  // Zeroed, so places beyond count hold 0.
  script_vm::Locals values{};
  u32 count = 0;
};

using FunctionIndices = std::array<i32, function_count>;  // -1 for those that the program lacks

// Owns neither pointer: the machine belongs to whoever attached it, the table to the world's
// binding. A null vm means that the slot has no script.
struct UnitScript {
  script_vm::Vm* vm = nullptr;
  const FunctionIndices* functions = nullptr;
  u32 last_fault = 0;
};

// Busy means that the machine had no free context, so the same call may succeed later.
enum class CallStatus : u32 { ok = 0, no_script = 1, no_function = 2, busy = 3, fault = 4 };

// The callbacks are called without a null test, so set each one that the codes in use need. Each
// gets user back unchanged.
struct UnitValueServices {
  void* user = nullptr;
  FixedVec3 (*piece_position)(void* user, World& world, Unit& unit, i32 piece) = nullptr;
  i32 (*direction)(void* user, i32 x, i32 z) = nullptr;
  i32 (*distance)(void* user, i32 x, i32 z) = nullptr;
  // Takes 16.16 coordinates but returns a whole height, which the getter shifts into 16.16.
  i32 (*ground_height)(void* user, World& world, i32 x, i32 z) = nullptr;
  void (*set_state_flag)(void* user, Unit& unit, u32 kind, bool on) = nullptr;
  void (*set_yard)(void* user, Unit& unit, i32 value) = nullptr;
  const data::match_rules::MatchRules* rules = nullptr;  // none: the baseline rules
};

const EngineCall& engine_call(ScriptFunction function);
ScriptFunction weapon_query_function(u32 slot);
ScriptFunction weapon_aim_from_function(u32 slot);
ScriptFunction weapon_aim_function(u32 slot);
ScriptFunction weapon_fire_function(u32 slot);
ScriptFunction move_rate_function(u32 rate);

bool unit_script_attach(World& world, Unit& unit, script_vm::Vm& vm, const formats::cob::CobProgram& program);
void unit_script_detach(World& world, Unit& unit, script_vm::Vm* vm);
UnitScript* unit_script_of(World& world, Unit& unit);
// When on_return is given, it gets 0 if the function is missing or the machine is busy.
CallStatus unit_script_call(World& world, Unit& unit, ScriptFunction function, const ScriptArgs& arguments,
                            ScriptRun run, script_vm::ReturnCallback on_return = {});
CallStatus unit_script_call_index(World& world, Unit& unit, i32 script, const ScriptArgs& arguments, ScriptRun run,
                                  script_vm::ReturnCallback on_return = {});
CallStatus unit_script_call_bare(World& world, Unit& unit, ScriptFunction function, ScriptRun run,
                                 script_vm::ReturnCallback on_return = {});
CallStatus unit_script_query(World& world, Unit& unit, ScriptFunction function, const std::array<i32*, 4>& values);
CallStatus unit_script_tick(World& world, Unit& unit, i32 elapsed);
bool unit_script_is_carrying(World& world, const Unit& unit, u32 id);
u32 unit_script_carrier_id(World& world, const Unit& unit);
i32 unit_script_get_value(World& world, Unit& unit, i32 code, i32 a, i32 b, const UnitValueServices& services);
// Needs set_state_flag and set_yard from the services; the other settable values are written
// straight to the unit.
void unit_script_set_value(Unit& unit, i32 code, i32 value, const UnitValueServices& services);

}  // namespace zq::sim::unit_script
