/*
 * Copies one variable out of the process environment, telling unset apart from empty.
 */
#include "platform/environment.h"

#include <cstdlib>

namespace zq::platform {

std::optional<std::string> environment_value(const char* name) {
  const char* value = std::getenv(name);
  if (!value) return std::nullopt;
  return value;
}

}  // namespace zq::platform
