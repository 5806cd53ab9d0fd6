// The half of "process" that asks a POSIX system.
#ifndef _WIN32
#include <unistd.h>

#include <csignal>

#include "platform/processes/process.h"

namespace zq::platform {

u32 process_number() { return static_cast<u32>(getpid()); }

std::optional<std::filesystem::path> program_file() {
  std::error_code error;
  auto path = std::filesystem::read_symlink("/proc/self/exe", error);
  if (error) return std::nullopt;
  return path;
}

// A program that this one starts inherits what is ignored, not what is handled. So it ignores only what this one was
// started to ignore.
void outlive_failed_writes() {
  for (const int signal : {SIGPIPE, SIGXFSZ}) {
    if (std::signal(signal, [](int) {}) == SIG_IGN) std::signal(signal, SIG_IGN);
  }
}

}  // namespace zq::platform
#endif
