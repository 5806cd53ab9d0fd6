// Mods that are being installed while the program runs.
#pragma once

namespace zq::app {

class Runtime;

void tell_mod_installs(Runtime&);
void take_handed_mod_files(Runtime&);

}  // namespace zq::app
