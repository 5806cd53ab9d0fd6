// Process: the running program itself.
#pragma once

#include <filesystem>
#include <optional>

#include "base/numbers.h"

namespace zq::platform {

u32 process_number();
std::optional<std::filesystem::path> program_file();  // full path, nothing when the system does not tell

}  // namespace zq::platform
