// Game controllers: their events, and what the rest of the program asks about them.
#pragma once

#include "app/core/services/platform-hooks.h"

union SDL_Event;

namespace zq::app {

class Runtime;
struct PadState;
struct RunState;

bool take_pad_event(Runtime&, const SDL_Event&, bool& running);
void tick_pad(Runtime&);
void pad_screen_changed(Runtime&);  // buttons that are down count no more

bool pad_used(const Runtime&);                             // one has been played with
bool pad_force_held(const Runtime&);                       // on a pad or on the screen
bool pad_moved_pointer(const PadState*, const RunState&);  // to where it is now
bool pad_steam_input(PadState*);
bool pad_input_held(const PadState*);  // something goes on that sends no events
void play_pad_haptic(Runtime&, Haptic haptic);

}  // namespace zq::app
