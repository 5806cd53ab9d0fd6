// Game controllers.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

bool take_pad_event(Runtime&, const SDL_Event&, bool& running);
void tick_pad(Runtime&);

}  // namespace zq::app
