// The settings dialog over the menus, and the button that opens it there.
#pragma once
#include "base/numbers.h"

union SDL_Event;

namespace zq::app {

class Runtime;
struct ScreenRegistry;

inline constexpr i32 menu_dialog_x = 80, menu_dialog_y = 78;  // of its corner, on the frame of a menu

void register_engine_settings_overlays(ScreenRegistry& registry);
// From a menu or from a match, wherever it may open now.
void request_engine_settings(Runtime&);
bool take_engine_settings_request(Runtime&, const SDL_Event&);

}  // namespace zq::app
