// Application menu: the Settings item of systems that show a menu for the whole program.
#pragma once

namespace zq::platform::app_menu {

using Chosen = void (*)();

bool settings_item_supported();
void install_settings_item(Chosen chosen);  // null: choosing it does nothing
void enable_settings_item(bool enabled);

}  // namespace zq::platform::app_menu
