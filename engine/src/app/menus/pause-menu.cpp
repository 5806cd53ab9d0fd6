#include "app/menus/pause-menu.h"

namespace zq::app {

bool match_menu_shown(const Runtime&) { return false; }

}  // namespace zq::app
