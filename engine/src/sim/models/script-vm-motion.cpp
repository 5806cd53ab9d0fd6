// Script VM: pieces that move, turn and spin, and the clocks they go by.
#include "base/unwritten.h"
#include "sim/models/script-vm.h"

namespace zq::sim::script_vm {

void Vm::set_gait_scripts(std::span<const u32>, std::span<const u32>) { unwritten("Vm::set_gait_scripts"); }
void Vm::release_gait(bool) { unwritten("Vm::release_gait"); }
auto Vm::clock_state() const -> ClockState { unwritten("Vm::clock_state"); }
bool Vm::restore_clock_state(const ClockState&) { unwritten("Vm::restore_clock_state"); }
auto Vm::return_callback_bindings() const -> std::array<ReturnBinding, context_count> {
  unwritten("Vm::return_callback_bindings");
}
bool Vm::restore_return_callback(u64, u32, ReturnCallback) { unwritten("Vm::restore_return_callback"); }
void Vm::advance_motions(i32) { unwritten("Vm::advance_motions"); }

}  // namespace zq::sim::script_vm
