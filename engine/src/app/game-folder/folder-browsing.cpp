/*
 * Defines tell_found_install as a function that does nothing.
 */
#include "app/game-folder/folder-browsing.h"

namespace zq::app {

void tell_found_install(Runtime&) {}

}  // namespace zq::app
