// Machine: what this computer is, as far as it decides defaults.
#pragma once

#include <filesystem>
#include <string_view>

#include "base/numbers.h"

namespace zq::platform {

struct MachineTraits {
  u32 processors = 0;
  u64 memory = 0;  // bytes of physical memory, 0 when it could not be read
  bool known = false;
};

MachineTraits read_machine_traits();
bool light_machine(const MachineTraits& traits);  // also when nothing is known about it

bool raspberry_pi_model(std::string_view model);
bool model_file_names_raspberry_pi(const std::filesystem::path& file);
bool running_on_raspberry_pi();

bool running_on_linux();
bool windows_before_vista(u32 major_version);
bool running_on_windows_before_vista();

}  // namespace zq::platform
