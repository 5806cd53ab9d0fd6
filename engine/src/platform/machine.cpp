/*
 * Gathers the number of processors and the memory, and judges from them whether the machine is a
 * light one. It also recognizes a Raspberry Pi by the start of the model text in a file.
 */
#include "platform/machine.h"

#include "platform/memory/memory-samples.h"
#include "platform/processes/threads.h"
#include "platform/storage/files.h"

namespace zq::platform {

// 512 MiB, in bytes.
constexpr u64 least_memory = 536'870'912;
constexpr std::size_t model_bytes_read = 256;

MachineTraits read_machine_traits() {
  SystemMemorySample memory;
  sample_system_memory(&memory);
  return {processor_count(), memory.total_physical, true};
}

bool light_machine(const MachineTraits& traits) {
  // Memory of 0 means unknown and is not held against the machine.
  const bool enough_memory = traits.memory == 0 || traits.memory >= least_memory;
  return !(traits.known && traits.processors >= 2 && enough_memory);
}

bool raspberry_pi_model(std::string_view model) {
  // Only the part before the first NUL is compared; without one, npos keeps the whole text.
  return model.substr(0, model.find('\0')).starts_with("Raspberry Pi");
}

bool model_file_names_raspberry_pi(const std::filesystem::path& file) {
  const auto model = file_start(file, model_bytes_read);
  return model && raspberry_pi_model(*model);
}

// Not called by the engine.
bool windows_before_vista(u32 major_version) { return major_version < 6; }

}  // namespace zq::platform
