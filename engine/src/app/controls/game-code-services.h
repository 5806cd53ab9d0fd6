// Small services that the game's own rules ask of the program.
#pragma once

union SDL_Event;

struct SDL_Window;

namespace zq::app {

class Runtime;
struct GameCursors;
struct RunState;

void note_window_activation(const GameCursors*, RunState&, SDL_Window*, const SDL_Event&);
bool pointer_shows_cursor(Runtime&);
bool plays_without_keys(Runtime&);  // with a gamepad or with fingers
bool keeps_running_inactive(Runtime&);

void print_memory_status();

}  // namespace zq::app
