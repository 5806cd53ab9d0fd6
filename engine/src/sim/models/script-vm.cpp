// Script VM: contexts, and whose turn it is.
#include "sim/models/script-vm.h"

#include "base/unwritten.h"
#include "sim/models/script-state.h"

namespace zq::sim::script_vm {

// Passes the Vm calls that start, tick, stop, trace and save contexts to unwritten, each under its
// own name and without touching the machine's state. Both constructors give the same text, so it
// does not tell whether a Host was handed over.
Vm::Vm(Program, i32) { unwritten("Vm::Vm"); }
Vm::Vm(Program, Host&, i32) { unwritten("Vm::Vm"); }
auto Vm::start(u32, std::span<const i32>, ReturnCallback, u32) -> StartResult { unwritten("Vm::start"); }
auto Vm::start_parameterized(u32, const Locals&, u64, ReturnCallback, u32) -> StartResult {
  unwritten("Vm::start_parameterized");
}
// The array is const but the i32 values its pointers lead to are not, so the signature lets
// answers be written through them.
auto Vm::query(u32, const std::array<i32*, 4>&) -> QueryResult { unwritten("Vm::query"); }
std::optional<u64> Vm::allocate_context(u32) { unwritten("Vm::allocate_context"); }
auto Vm::tick(i32, u64) -> TickResult { unwritten("Vm::tick"); }
auto Vm::tick_context(u64, i32, u64) -> TickResult { unwritten("Vm::tick_context"); }
void Vm::stop_context(u64) { unwritten("Vm::stop_context"); }
void Vm::wake_callers(u64) { unwritten("Vm::wake_callers"); }
auto Vm::context(u64) const -> ContextView { unwritten("Vm::context"); }
// The optional leaves room to tell a static that does not exist from one that holds 0.
std::optional<i32> Vm::static_value(u64) const { unwritten("Vm::static_value"); }
bool Vm::set_static(u64, i32) { unwritten("Vm::set_static"); }
void Vm::trace(TraceKind, u64, bool, std::optional<i32>) { unwritten("Vm::trace"); }
void Vm::trace_query_result(u64, bool) { unwritten("Vm::trace_query_result"); }
auto Vm::export_state(u32) const -> StateResult { unwritten("Vm::export_state"); }
auto Vm::import_state(const script_state::State&) -> std::optional<Fault> { unwritten("Vm::import_state"); }
std::vector<u32> Vm::future_state_words() const { unwritten("Vm::future_state_words"); }
u32 find_script(std::span<const char* const>, const char*) { unwritten("find_script"); }

}  // namespace zq::sim::script_vm
