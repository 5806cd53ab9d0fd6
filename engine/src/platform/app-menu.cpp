// Linux and Windows have no application menu. A system that has one brings its own form of this file.
#include "platform/app-menu.h"

namespace zq::platform::app_menu {

bool settings_item_supported() { return false; }
void install_settings_item(Chosen) {}
void enable_settings_item(bool) {}

}  // namespace zq::platform::app_menu
