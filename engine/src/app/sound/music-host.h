// Music of menus and matches.
#pragma once

namespace zq::app {

class Runtime;

// All of these begin the music when it hasn't begun, unless the program is to be silent.
void music_main_menu(Runtime&);
void music_begin_match(Runtime&);

void step_music(Runtime&);                 // each frame
void park_music_while_inactive(Runtime&);  // another program may play while its window is in front
void apply_music_volume(Runtime&);         // as the preferences have it now

}  // namespace zq::app
