// The pointer in a match: presses, drags and releases over the battlefield and its panels.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

bool take_match_pointer(Runtime&, const SDL_Event&);      // false outside a match
void turn_match_wheel(Runtime&, const SDL_Event& event);  // zooms at the pointer

// A button is down, and neither a band nor a pulled map or radar has come of it yet.
bool match_click_under_way(Runtime&);

// What the buttons began comes to nothing: bands, a pulled map or radar, a press in the column.
void drop_match_presses(Runtime&);

}  // namespace zq::app
