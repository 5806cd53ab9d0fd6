// Discovery: the file beside its socket by which a running game tells the user's other programs where it listens.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::app::local_control {

struct Discovery {
  u64 pid = 0;
  std::string instance_id;  // 32 hexadecimal digits
  std::filesystem::path socket_path;
  std::filesystem::path executable_path;
  bool workbench = false;
};

std::filesystem::path default_control_directory();  // below the folder for temporary files; empty without one
std::filesystem::path discovery_path_of(const std::filesystem::path& socket_path);
std::string discovery_text(const Discovery& game);  // throws for a path that is not UTF-8

// The games of this user that still run and whose socket's name ends in ".sock", newest first.
std::vector<Discovery> discover(const std::filesystem::path& directory);

}  // namespace zq::app::local_control
