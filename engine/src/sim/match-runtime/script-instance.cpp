/*
 * Ties a shared script program to a virtual machine of its own, along with the host, the tick rate
 * and the fault record it is given.
 */
#include "sim/match-runtime/script-instance.h"

#include "base/unwritten.h"
#include "formats/cob.h"

namespace zq::sim::match_runtime {

// Each thread has its own pointer, null until that thread sets it.
thread_local MotionObserver* motion_observer = nullptr;

// The instance holds a share in the program, which therefore lives at least as long as the
// instance does.
ScriptInstance::ScriptInstance(std::shared_ptr<const formats::cob::CobProgram> shared, script_vm::Host& host,
                               i32 tick_rate, MatchFault* match_fault)
    : program(std::move(shared)), vm({}, host, tick_rate), fault(match_fault) {}
void ScriptInstance::note(std::string_view, std::string_view) { unwritten("note"); }
bool ScriptInstance::call_no_arguments(std::string_view, bool, script_vm::ReturnCallback) {
  unwritten("call_no_arguments");
}
bool ScriptInstance::call(std::string_view, std::span<const i32>, bool, script_vm::ReturnCallback, u32) {
  unwritten("call");
}
bool ScriptInstance::call_with_locals(std::string_view, const script_vm::Locals&, u64, bool, script_vm::ReturnCallback,
                                      u32) {
  unwritten("call_with_locals");
}
i32 ScriptInstance::find(std::string_view) const { unwritten("find"); }
bool ScriptInstance::query(std::string_view, std::array<i32, 4>&) { unwritten("query"); }
bool ScriptInstance::tick(i32) { unwritten("tick"); }

}  // namespace zq::sim::match_runtime
