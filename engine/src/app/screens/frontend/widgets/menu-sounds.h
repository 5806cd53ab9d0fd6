// Sounds, music and movies of the menus.
#pragma once

#include <string_view>

#include "base/numbers.h"

namespace zq::audio {
enum class MusicAction : u8;
}

namespace zq::app {

class Runtime;

void start_menu_music(Runtime&);
void stop_menu_music(Runtime&);  // a match begins
// Each frame, too: once sounds that the player had switched off are on again, or the track that he heard has ended.
void resume_menu_loop(Runtime&);
void choose_music(Runtime&, audio::MusicAction action);  // in the settings; it takes the loop's place
// Never over the menu's music.
void play_menu_voice(Runtime&, std::string_view name);

}  // namespace zq::app
