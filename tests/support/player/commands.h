// What the test player can be told to do, or asked.
#pragma once

#include <string>

namespace zq::app {
class Runtime;
}

namespace zq::test {

// Answers what was asked, or nothing. Throws when it can't be done now.
std::string run_player_command(app::Runtime& runtime, const std::string& line);

void note_player_frame();  // in each

}  // namespace zq::test
