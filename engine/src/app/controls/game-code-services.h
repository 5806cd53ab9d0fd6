// Small services that the game's own rules ask of the program.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

void note_window_activation(Runtime&, const SDL_Event&);
bool pointer_shows_cursor(Runtime&);
bool plays_without_keys(Runtime&);  // with a gamepad or with fingers
bool keeps_running_inactive(Runtime&);

void print_memory_status();

}  // namespace zq::app
