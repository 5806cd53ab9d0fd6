/*
 * Does nothing: the call returns at once, whatever the runtime holds.
 */
#include "app/user-folder/player-notice.h"

namespace zq::app {

void tell_saves_moved(Runtime&) {}

}  // namespace zq::app
