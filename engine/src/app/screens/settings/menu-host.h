// The settings dialog over the menus, and the button that opens it there.
#pragma once

#include "base/numbers.h"
#include "ui/frontend-renderer/placement-drawing.h"
#include "ui/screens/screen-registry.h"

union SDL_Event;

namespace zq::app {

class Runtime;
struct RunState;

inline constexpr i32 menu_dialog_x = 80, menu_dialog_y = 78;  // of its corner, on the frame of a menu

struct EngineSettingsMenuState {
  bool hovered = false, pressed = false;  // the button
  bool dialog_open = false;
  Screen opened_on = Screen::none;
  i32 held_key = 0;  // closed the dialog: its repeats do nothing
};

void register_engine_settings_overlays(ScreenRegistry& registry);
ui::frontend_renderer::SourceRect settings_menu_button(Runtime&);  // empty while it isn't shown
bool menu_opens_engine_settings(Runtime&);                         // by their key, now
bool screen_offers_engine_settings(const RunState&);
// From a menu or from a match, wherever it may open now.
void request_engine_settings(Runtime&);
bool take_engine_settings_request(Runtime&, const SDL_Event&);

}  // namespace zq::app
