// Checks of a skirmish's end: its victory is presented, and the control channel keeps the result.
#pragma once

#include <filesystem>

namespace zq::app {

class Runtime;

// All throw at the first thing that is wrong.
void check_terminal_session(Runtime&);  // --check-terminal-session: from the main menu on
// From the skirmish menu, and back to it.
void check_skirmish_victory(Runtime&, const std::filesystem::path& reports);
void check_local_control_terminal_session(Runtime&);  // while the victory is shown; ends the match

}  // namespace zq::app
