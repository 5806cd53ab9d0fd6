// A frame: events go to whoever takes them, then everything moves on and is drawn.
#pragma once

#include <string_view>

#include "ui/screens/screen.h"

namespace zq::app {

class Runtime;

void run_frame(Runtime& runtime, bool& running);  // clears `running` to end the program
void idle_tick(Runtime& runtime);

std::string_view screen_label(Screen screen);

}  // namespace zq::app
