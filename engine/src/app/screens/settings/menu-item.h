// The Settings item of the application menu: it asks for the dialog with an event, and is grey where none can open.
#pragma once

#include "platform/app-menu.h"

union SDL_Event;

namespace zq::app {

class Runtime;

struct ApplicationMenu {
  bool (*supported)() = platform::app_menu::settings_item_supported;
  void (*install)(platform::app_menu::Chosen) = platform::app_menu::install_settings_item;
  void (*enable)(bool) = platform::app_menu::enable_settings_item;
};

void install_engine_settings_menu_item(const ApplicationMenu& menu = {});  // once SDL has started
void sync_engine_settings_menu_item(const Runtime&);                       // every frame
bool is_engine_settings_menu_event(const SDL_Event&);

}  // namespace zq::app
