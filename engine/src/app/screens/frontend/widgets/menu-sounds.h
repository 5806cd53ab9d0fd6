// Sounds, music and movies of the menus.
#pragma once

#include <string_view>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

void start_menu_music(Runtime&);
void stop_menu_music(Runtime&);  // a match begins
// Never over the menu's music.
void play_menu_voice(Runtime&, std::string_view name);

}  // namespace zq::app
