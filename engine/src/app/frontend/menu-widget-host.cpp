/*
 * Returns at once and leaves the runtime untouched.
 */
#include "app/frontend/menu-widget-host.h"

namespace zq::app {

void load_logo_textures(Runtime&) {}

}  // namespace zq::app
