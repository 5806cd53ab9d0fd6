/*
 * Does nothing: both calls return at once and leave the runtime untouched.
 */
#include "app/user-folder/player-folder.h"

namespace zq::app {

void start_user_folder(Runtime&) {}
void tell_saves_moved(Runtime&) {}

}  // namespace zq::app
