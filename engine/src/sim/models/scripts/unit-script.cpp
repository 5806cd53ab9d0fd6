// Unit script: the scripts that the engine starts by name, and which machine runs them for which unit.
#include "sim/models/scripts/unit-script.h"

#include <algorithm>
#include <deque>
#include <iterator>
#include <utility>
#include <vector>

#include "base/enum-rows.h"
#include "formats/cob.h"

namespace zq::sim::unit_script {

namespace {

enum CallKind : u8 { bare = 0, with_arguments = 1, query = 2 };
constexpr ScriptRun only = ScriptRun::start_only, now = ScriptRun::at_once;

using F = ScriptFunction;
// The place of a row is its ScriptFunction number, and that number also indexes FunctionIndices.
// Names are compared exactly, capitals included, as in setSFXoccupy. A row tells callers how a
// function is meant to be started; unit_script_call itself does not check the kind, argument count
// or run against it.
constexpr EngineCall engine_calls[function_count] = {
    {F::create, "Create", bare, 0, now},
    {F::killed, "Killed", query, 2, only},
    {F::activate, "Activate", bare, 0, only},
    {F::deactivate, "Deactivate", bare, 0, only},
    {F::start_building, "StartBuilding", with_arguments, 1, only},
    {F::stop_building, "StopBuilding", with_arguments, 0, only},
    {F::start_moving, "StartMoving", bare, 0, now},
    {F::stop_moving, "StopMoving", bare, 0, now},
    {F::move_rate_1, "MoveRate1", bare, 0, now},
    {F::move_rate_2, "MoveRate2", bare, 0, now},
    {F::move_rate_3, "MoveRate3", bare, 0, now},
    {F::set_speed, "SetSpeed", with_arguments, 1, only},
    {F::set_direction, "SetDirection", with_arguments, 1, only},
    {F::set_sfx_occupy, "setSFXoccupy", with_arguments, 1, now},
    {F::query_build_info, "QueryBuildInfo", query, 1, only},
    {F::query_nano_piece, "QueryNanoPiece", query, 1, only},
    {F::query_primary, "QueryPrimary", query, 1, only},
    {F::query_secondary, "QuerySecondary", query, 1, only},
    {F::query_tertiary, "QueryTertiary", query, 1, only},
    {F::aim_from_primary, "AimFromPrimary", query, 1, only},
    {F::aim_from_secondary, "AimFromSecondary", query, 1, only},
    {F::aim_from_tertiary, "AimFromTertiary", query, 1, only},
    {F::aim_primary, "AimPrimary", with_arguments, 2, only},
    {F::aim_secondary, "AimSecondary", with_arguments, 2, only},
    {F::aim_tertiary, "AimTertiary", with_arguments, 2, only},
    {F::fire_primary, "FirePrimary", bare, 0, only},
    {F::fire_secondary, "FireSecondary", bare, 0, only},
    {F::fire_tertiary, "FireTertiary", bare, 0, only},
    {F::sweet_spot, "SweetSpot", query, 1, only},
    {F::hit_by_weapon, "HitByWeapon", with_arguments, 2, only},
    {F::take_damage, "TakeDamage", with_arguments, 1, only},
    {F::target_cleared, "TargetCleared", with_arguments, 1, only},
    {F::rock_unit, "RockUnit", with_arguments, 2, only},
    {F::set_max_reload_time, "SetMaxReloadTime", with_arguments, 1, only},
    {F::transport_pickup, "TransportPickup", with_arguments, 1, now},
    {F::transport_drop, "TransportDrop", with_arguments, 1, now},
    {F::begin_transport, "BeginTransport", with_arguments, 1, now},
    {F::end_transport, "EndTransport", bare, 0, only},
    {F::query_transport, "QueryTransport", query, 1, only},
    {F::query_landing_pad, "QueryLandingPad", query, 4, only},
};
// Stops the build when a row is out of place, since engine_call and functions_of would then pair a
// function with another one's name.
static_assert(base::rows_in_order(engine_calls, &EngineCall::function));

// Counts on the enum keeping each family side by side. From query_primary with count 3, place 1
// gives query_secondary, while place 3 is out of range and falls back to query_primary.
ScriptFunction following(ScriptFunction first, u32 place, u32 count) {
  return static_cast<ScriptFunction>(static_cast<u32>(first) + (place < count ? place : 0));
}

// --- Which machine runs which unit's script ---

struct WorldBinding {
  // Null marks a free entry, which is why binding_of(nullptr) finds room for a new world.
  const World* world = nullptr;
  std::vector<UnitScript> scripts;        // by slot
  // A deque, because adding at its end leaves earlier elements where they are. Each UnitScript
  // keeps a pointer to one of them, which a growing vector would break.
  std::deque<FunctionIndices> functions;  // of the programs that they run
  // Counts the slots that have a machine; at zero the whole entry is given back.
  u32 attached = 0;
};
// Each thread has its own sixteen entries, so a script attached on one thread is not found from
// another.
thread_local WorldBinding bindings[16];  // a world lives on one thread

WorldBinding* binding_of(const World* world) {
  const auto found = std::find_if(std::begin(bindings), std::end(bindings), [&](auto& b) { return b.world == world; });
  return found == std::end(bindings) ? nullptr : found;
}

// 0 for what is no slot of the world: that slot never runs a script.
std::size_t slot_of(const World& world, const Unit& unit) {
  // The slot is the record's place in the world's array, not unit.index. Callers must pass the
  // record itself, not a copy.
  const auto slot = static_cast<std::size_t>(&unit - world.units);
  return slot < world.unit_count ? slot : 0;
}

// The position found is the number by which the machine starts the script. With duplicate names
// the first one wins.
i32 find(const formats::cob::CobProgram& program, const char* name) {
  const auto found =
      std::find_if(program.scripts.begin(), program.scripts.end(), [&](auto& script) { return script.name == name; });
  return found == program.scripts.end() ? -1 : static_cast<i32>(found - program.scripts.begin());
}

// A machine without a free context counts as busy and leaves last_fault alone. Other faults are
// kept there, and a later success does not clear them.
CallStatus status_of(UnitScript& script, const std::optional<script_vm::Fault>& fault) {
  if (!fault) return CallStatus::ok;
  if (fault->code == script_vm::fault_no_free_context) return CallStatus::busy;
  script.last_fault = fault->code;
  return CallStatus::fault;
}

// Running at once means a tick with no time passed. A fault in that tick becomes the status of the
// call, although the start itself went well.
CallStatus run_started(UnitScript& script, ScriptRun run) {
  if (run == ScriptRun::start_only) return CallStatus::ok;
  return status_of(script, script.vm->tick(0, script_vm::instruction_budget).fault);
}

CallStatus start(UnitScript& script, i32 index, const ScriptArgs& arguments, ScriptRun run,
                 const script_vm::ReturnCallback& on_return) {
  if (index < 0) {
    // The callback gets 0 even though nothing ran, so that a caller waiting for the result is not
    // left hanging.
    if (on_return) on_return(0);
    return CallStatus::no_function;
  }
  // The machine is given at most four arguments: a count of 6 is cut to 4.
  const u32 count = std::min<u32>(arguments.count, 4);
  const auto started = script.vm->start_parameterized(static_cast<u32>(index), arguments.values, count, on_return);
  const CallStatus status = status_of(script, started.fault);
  // Busy also answers 0 here. For other faults this function makes no such call.
  if (status == CallStatus::busy && on_return) on_return(0);
  return status == CallStatus::ok ? run_started(script, run) : status;
}

// There is no range check, unlike in engine_call, so function must be a real enumerator. The table
// pointer is set together with vm on attach.
i32 script_index(const UnitScript& script, ScriptFunction function) {
  return (*script.functions)[static_cast<std::size_t>(function)];
}

// Looks up every engine name once, so that later calls need no string search. Units whose programs
// give equal tables share one, even if the programs differ.
const FunctionIndices* functions_of(const formats::cob::CobProgram& program, std::deque<FunctionIndices>& known) {
  FunctionIndices functions;
  std::ranges::transform(engine_calls, functions.begin(), [&](auto& call) { return find(program, call.name); });
  const auto found = std::ranges::find(known, functions);
  return found == known.end() ? &known.emplace_back(functions) : &*found;
}

}  // namespace

// A number out of range gets the first row, that of create.
const EngineCall& engine_call(ScriptFunction function) {
  const auto place = static_cast<std::size_t>(function);
  return engine_calls[place < function_count ? place : 0];
}

ScriptFunction weapon_query_function(u32 slot) { return following(F::query_primary, slot, 3); }
ScriptFunction weapon_aim_from_function(u32 slot) { return following(F::aim_from_primary, slot, 3); }
// Not called by the engine.
ScriptFunction weapon_aim_function(u32 slot) { return following(F::aim_primary, slot, 3); }
// Not called by the engine.
ScriptFunction weapon_fire_function(u32 slot) { return following(F::fire_primary, slot, 3); }
// Not called by the engine.
ScriptFunction move_rate_function(u32 rate) { return following(F::stop_moving, rate, 4); }

bool unit_script_attach(World& world, Unit& unit, script_vm::Vm& vm, const formats::cob::CobProgram& program) {
  const std::size_t slot = slot_of(world, unit);
  if (slot == 0) return false;
  WorldBinding* binding = binding_of(&world);
  // The first attach for a world claims a free entry. It fails when all sixteen are in use.
  if (!binding) {
    binding = binding_of(nullptr);
    if (!binding) return false;
    binding->world = &world;
    binding->scripts.resize(world.unit_count);
  }
  // The slots were sized at the world's first attach, so a unit beyond that size is refused even
  // if unit_count has grown since.
  if (slot >= binding->scripts.size()) return false;
  UnitScript& script = binding->scripts[slot];
  // Attaching again over an old machine must not count twice, or the entry would never be
  // released.
  if (!script.vm) ++binding->attached;
  script.vm = &vm;
  script.last_fault = 0;
  // The program is read only during this call, but the machine is kept by pointer and must outlive
  // the attachment.
  script.functions = functions_of(program, binding->functions);
  return true;
}

void unit_script_detach(World& world, Unit& unit, script_vm::Vm* vm) {
  UnitScript* const script = unit_script_of(world, unit);
  // With a machine given, the slot is cleared only if it still runs that one, so a late detach
  // cannot remove its successor. Null detaches whichever is there.
  if (!script || (vm && script->vm != vm)) return;
  *script = {};
  WorldBinding& binding = *binding_of(&world);
  // The last detach frees the slots and function tables, so UnitScript pointers obtained earlier
  // are then dead.
  if (--binding.attached == 0) binding = {};
}

UnitScript* unit_script_of(World& world, Unit& unit) {
  const std::size_t slot = slot_of(world, unit);
  WorldBinding* const binding = slot == 0 ? nullptr : binding_of(&world);
  if (!binding || slot >= binding->scripts.size() || !binding->scripts[slot].vm) return nullptr;
  return &binding->scripts[slot];
}

CallStatus unit_script_call(World& world, Unit& unit, ScriptFunction function, const ScriptArgs& arguments,
                            ScriptRun run, script_vm::ReturnCallback on_return) {
  UnitScript* const script = unit_script_of(world, unit);
  // Without a script on_return is not called at all, whereas a missing function answers 0 through
  // start.
  return script ? start(*script, script_index(*script, function), arguments, run, on_return) : CallStatus::no_script;
}

// Not called by the engine.
CallStatus unit_script_call_index(World& world, Unit& unit, i32 index, const ScriptArgs& arguments, ScriptRun run,
                                  script_vm::ReturnCallback on_return) {
  UnitScript* const script = unit_script_of(world, unit);
  return script ? start(*script, index, arguments, run, on_return) : CallStatus::no_script;
}

// Not called by the engine.
CallStatus unit_script_call_bare(World& world, Unit& unit, ScriptFunction function, ScriptRun run,
                                 script_vm::ReturnCallback on_return) {
  UnitScript* const script = unit_script_of(world, unit);
  if (!script) return CallStatus::no_script;
  const i32 index = script_index(*script, function);
  // Unlike start, this path returns without calling on_return.
  if (index < 0) return CallStatus::no_function;
  const CallStatus status =
      status_of(*script, script->vm->start(static_cast<u32>(index), {}, std::move(on_return)).fault);
  return status == CallStatus::ok ? run_started(*script, run) : status;
}

CallStatus unit_script_query(World& world, Unit& unit, ScriptFunction function, const std::array<i32*, 4>& values) {
  UnitScript* const script = unit_script_of(world, unit);
  if (!script) return CallStatus::no_script;
  const i32 index = script_index(*script, function);
  // On this early return the values stay as the caller left them, so preset them if a default is
  // needed.
  if (index < 0) return CallStatus::no_function;
  return status_of(*script, script->vm->query(static_cast<u32>(index), values).fault);
}

CallStatus unit_script_tick(World& world, Unit& unit, i32 elapsed) {
  UnitScript* const script = unit_script_of(world, unit);
  return script ? status_of(*script, script->vm->tick(elapsed, script_vm::instruction_budget).fault)
                : CallStatus::no_script;
}

}  // namespace zq::sim::unit_script
