// Commander placement: before some matches each player puts the commander where the game is to begin.
#pragma once

#include "base/numbers.h"

union SDL_Event;

namespace zq::app {

class Runtime;

bool commander_placement_pointer(Runtime&, const SDL_Event& event, f32 x, f32 y);  // true when it took the event
void draw_commander_placement(Runtime&);                                           // over the battlefield

}  // namespace zq::app
