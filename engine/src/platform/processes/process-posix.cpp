// The half of "process" that asks a POSIX system.
#ifndef _WIN32
#include <unistd.h>

#include "platform/processes/process.h"

namespace zq::platform {

u32 process_number() { return static_cast<u32>(getpid()); }

std::optional<std::filesystem::path> program_file() {
  std::error_code error;
  auto path = std::filesystem::read_symlink("/proc/self/exe", error);
  if (error) return std::nullopt;
  return path;
}

}  // namespace zq::platform
#endif
