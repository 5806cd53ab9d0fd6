#include "app/mods/running-installs.h"

namespace zq::app {

void tell_mod_installs(Runtime&) {}
void take_handed_mod_files(Runtime&) {}

}  // namespace zq::app
