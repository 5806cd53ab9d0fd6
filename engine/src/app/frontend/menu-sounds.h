// Sounds, music and movies of the menus.
#pragma once

namespace zq::app {

class Runtime;

void start_menu_music(Runtime&);

}  // namespace zq::app
