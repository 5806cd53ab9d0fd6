// Script VM: the instructions.
#include "base/unwritten.h"
#include "sim/models/script-vm.h"

namespace zq::sim::script_vm {

auto Vm::execute_context(u64, u64&, u64) -> std::optional<Fault> { unwritten("Vm::execute_context"); }

}  // namespace zq::sim::script_vm
