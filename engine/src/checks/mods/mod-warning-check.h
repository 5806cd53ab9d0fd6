// Is the player told what a mod lacks, before a match and in place of one that can't start?
#pragma once

namespace zq::app {

class Runtime;

// The share of one run: each but the last switches to the next made-up mod, and the program starts again.
void check_mod_warning(Runtime&);

}  // namespace zq::app
