// Console keys: which keys of the keyboard are the console's, in the state that the match is in.
#pragma once

struct SDL_KeyboardEvent;

namespace zq::app {

class Runtime;

bool handle_console_hotkey(Runtime&, const SDL_KeyboardEvent& key);  // false for a key that is none of them now

}  // namespace zq::app
