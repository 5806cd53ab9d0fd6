// A frame: events go to whoever takes them, then everything moves on and is drawn.
#pragma once

#include <string_view>

#include "app/frontend/screen.h"

union SDL_Event;

namespace zq::app {

class Runtime;

// `running` is cleared when the event ends the program.
void dispatch_event(Runtime& runtime, SDL_Event& event, bool& running);
void run_frame(Runtime& runtime, bool& running);
void idle_tick(Runtime& runtime);

std::string_view screen_label(Screen screen);

}  // namespace zq::app
