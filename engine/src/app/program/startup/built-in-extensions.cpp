/*
 * Names each built-in extension with its init function; the array is static, so the returned span
 * stays valid.
 */
#include "app/program/startup/built-in-extensions.h"

#include "app/outside/network/extension.h"

namespace zq::app {

std::span<const RegisteredExtension> registered_extensions() {
  static constexpr RegisteredExtension all[] = {{netgame_extension_name, zq_extension_init_netgame}};
  return all;
}

}  // namespace zq::app
