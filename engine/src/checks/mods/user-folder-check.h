// Does the player's folder hold what it promises: earlier files, new ones, and those of each mod apart?
#pragma once

namespace zq::app {

class Runtime;

// Empties the folder, and those of earlier releases beside the preferences file: the run needs both for itself.
void check_user_folder(Runtime&);

}  // namespace zq::app
