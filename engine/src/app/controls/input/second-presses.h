// Second presses: who presses twice where once was enough doesn't mean what the first press has brought there.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

// Notes what a press would hit. False when it is the second of a pair, and the first has changed what lies there.
bool press_counts(Runtime&, bool second);

// For the mouse, for the keys that press what has the focus, and for the clicks and keys that gamepads make.
bool ignores_press(Runtime&, const SDL_Event& event);
void note_press_done(Runtime&, const SDL_Event& event);

// Only now can anybody see that the press that began the match was enough.
void note_match_seen(Runtime&);

}  // namespace zq::app
