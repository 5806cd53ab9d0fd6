/*
 * Returns at once, without a change to the runtime.
 */
#include "app/frontend/menu-sounds.h"

namespace zq::app {

void start_menu_music(Runtime&) {}

}  // namespace zq::app
