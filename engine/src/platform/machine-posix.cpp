// The half of "machine" that asks a POSIX system.
#ifndef _WIN32
#include "platform/machine.h"

namespace zq::platform {

bool running_on_raspberry_pi() { return model_file_names_raspberry_pi("/proc/device-tree/model"); }
bool running_on_linux() { return true; }
bool running_on_windows_before_vista() { return false; }

}  // namespace zq::platform
#endif
