// Saved games on a screen of their own: where menus are shown in high resolution, so is their panel.
#pragma once

#include <string>

#include "base/numbers.h"

namespace zq::app {

class Runtime;
struct ScreenContext;

bool open_load_screen(Runtime&);  // false, and nothing has changed, when there is no such picture
void enter_load_game(const ScreenContext& context, void* user);
void leave_load_game(const ScreenContext& context, void* user);
void click_saved_game_row(Runtime&, f32 y, bool loads);
void draw_saved_map(Runtime&);  // of the chosen game, over the screen's picture
void click_load_screen(Runtime&, const std::string& gadget);

}  // namespace zq::app
