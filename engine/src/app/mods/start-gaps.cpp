#include "app/mods/start-gaps.h"

namespace zq::app {

void tell_incomplete_mod(Runtime&) {}

}  // namespace zq::app
