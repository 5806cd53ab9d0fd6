// The engine settings as the main menu opens them.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

bool take_engine_settings_request(Runtime&, const SDL_Event&);
void sync_engine_settings_menu_item(Runtime&);

}  // namespace zq::app
