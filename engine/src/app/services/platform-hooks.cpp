/*
 * Holds a single set of hooks for the whole program, made on first use and replaced as a whole.
 */
#include "app/services/platform-hooks.h"

#include <utility>

namespace zq::app {
namespace {

PlatformHooks& installed_hooks() {
  static PlatformHooks hooks;
  return hooks;
}

}  // namespace

const PlatformHooks& platform_hooks() { return installed_hooks(); }
void set_platform_hooks(PlatformHooks hooks) { installed_hooks() = std::move(hooks); }

}  // namespace zq::app
