/*
 * Takes no event for itself, whatever it is.
 */
#include "app/settings/menu-host.h"

namespace zq::app {

bool take_engine_settings_request(Runtime&, const SDL_Event&) { return false; }
void sync_engine_settings_menu_item(Runtime&) {}

}  // namespace zq::app
