// Unit script: the calls of the engine, and unit values.
#include "sim/models/unit-script.h"

#include "base/unwritten.h"

namespace zq::sim::unit_script {

// These bodies return no value, so unwritten must not come back: running off the end of a function
// that owes a result is undefined. The string passed is the function's own name and should follow
// any renaming.
const EngineCall& engine_call(ScriptFunction) { unwritten("engine_call"); }
ScriptFunction weapon_query_function(u32) { unwritten("weapon_query_function"); }
ScriptFunction weapon_aim_from_function(u32) { unwritten("weapon_aim_from_function"); }
ScriptFunction weapon_aim_function(u32) { unwritten("weapon_aim_function"); }
ScriptFunction weapon_fire_function(u32) { unwritten("weapon_fire_function"); }
ScriptFunction move_rate_function(u32) { unwritten("move_rate_function"); }
// The signatures match those in sim/models/scripts, in the same namespace, so one program cannot
// link both sets of definitions.
bool unit_script_attach(World&, Unit&, script_vm::Vm&, const formats::cob::CobProgram&) {
  unwritten("unit_script_attach");
}
void unit_script_detach(World&, Unit&, script_vm::Vm*) { unwritten("unit_script_detach"); }
UnitScript* unit_script_of(World&, Unit&) { unwritten("unit_script_of"); }
// Default arguments such as an empty on_return belong in the declaration and are not repeated
// here.
CallStatus unit_script_call(World&, Unit&, ScriptFunction, const ScriptArgs&, ScriptRun, script_vm::ReturnCallback) {
  unwritten("unit_script_call");
}
CallStatus unit_script_call_index(World&, Unit&, i32, const ScriptArgs&, ScriptRun, script_vm::ReturnCallback) {
  unwritten("unit_script_call_index");
}
CallStatus unit_script_call_bare(World&, Unit&, ScriptFunction, ScriptRun, script_vm::ReturnCallback) {
  unwritten("unit_script_call_bare");
}
CallStatus unit_script_query(World&, Unit&, ScriptFunction, const std::array<i32*, 4>&) {
  unwritten("unit_script_query");
}
CallStatus unit_script_tick(World&, Unit&, i32) { unwritten("unit_script_tick"); }
bool unit_script_is_carrying(World&, const Unit&, u32) { unwritten("unit_script_is_carrying"); }
u32 unit_script_carrier_id(World&, const Unit&) { unwritten("unit_script_carrier_id"); }
i32 unit_script_get_value(World&, Unit&, i32, i32, i32, const UnitValueServices&) {
  unwritten("unit_script_get_value");
}
// Parameters are left unnamed because no body here reads them; a caller's unit and world are not
// touched before unwritten is reached.
void unit_script_set_value(Unit&, i32, i32, const UnitValueServices&) { unwritten("unit_script_set_value"); }

}  // namespace zq::sim::unit_script
