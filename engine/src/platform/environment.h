// Environment: the variables that this process was started with.
#pragma once

#include <optional>
#include <string>

namespace zq::platform {

// Nothing when the variable is not set; a variable can also be set and empty.
std::optional<std::string> environment_value(const char* name);

}  // namespace zq::platform
