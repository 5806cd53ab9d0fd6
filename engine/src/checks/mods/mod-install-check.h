// Does the running game install, update and roll back mods, the one that it plays among them?
#pragma once

namespace zq::app {

class Runtime;

// The share of one run; the program starts again after each. Empties the player's Mods folder. A package that doesn't
// exist is to be named on the command line.
void check_mod_install(Runtime&);

}  // namespace zq::app
