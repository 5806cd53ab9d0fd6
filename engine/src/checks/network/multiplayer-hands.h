// Hands on the multiplayer screens: the pointer and key events by which a check or a test works their controls.
#pragma once

#include <string>
#include <string_view>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

// "battle_room", or that of the panel over it; empty when the screens don't show.
std::string_view multiplayer_screen_name();

// Each throws when the topmost panel has no such control, or when it is hidden or grayed.
void click_multiplayer_control(Runtime&, std::string_view name, bool right_button = false);
void fill_multiplayer_field(Runtime&, std::string_view name, const std::string& text);  // in place of what it holds
void click_multiplayer_row(Runtime&, std::string_view list, std::string_view text);  // turns the wheel until it shows
void drag_multiplayer_knob(Runtime&, std::string_view name, i32 percent);

}  // namespace zq::app
