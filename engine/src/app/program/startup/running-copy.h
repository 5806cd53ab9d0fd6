// The running copy: the first one that a player starts takes the mod packages of all later ones.
#pragma once

#include <memory>

#include "app/core/options/options.h"
#include "platform/storage/file-lock.h"

namespace zq::app {

struct RunningCopy {
  std::unique_ptr<platform::FileLock> lock;  // while this copy is the first one
  bool handed_over = false;                  // another copy has the packages, and this one is to end
};

// Waits up to three seconds for the other copy to take them.
RunningCopy take_part_of_running_copy(const Options& options);

// Makes the desktop open mod packages with this program.
void register_file_type(const Options& options);

}  // namespace zq::app
