// Process: the running program itself.
#pragma once

#include <filesystem>
#include <optional>

#include "base/numbers.h"

namespace zq::platform {

u32 process_number();
std::optional<std::filesystem::path> program_file();  // full path, nothing when the system does not tell

// From now on writing to a reader that has gone, or past the largest file allowed, fails and doesn't end the program.
void outlive_failed_writes();

}  // namespace zq::platform
