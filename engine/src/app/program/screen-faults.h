// Screen faults: a screen whose files are missing or odd doesn't end the game. The player is told, and is back where he
// came from.
#pragma once

#include <string>

#include "ui/screens/screen.h"

namespace zq::app {

class Runtime;
struct FrontendSession;
struct RunState;

struct ShownScreen {
  Screen screen = Screen::main_menu;
  u8 frontend_state = 0;
};
struct ScreenTrail {
  ShownScreen shown, before;
  int faults = 0;  // frames in a row that failed
};

void note_shown_screen(const FrontendSession&, const RunState&, ScreenTrail& trail);  // after each frame that went well
// False when there is nowhere to go, or when nobody watches: then the fault ends the program.
bool leave_faulty_screen(Runtime&, ScreenTrail& trail, const std::string& reason);

}  // namespace zq::app
