// The program's entry: reads the command line, then starts the game until nobody asks for another start.
#pragma once

namespace zq::app {

int program_entry(int argument_count, char** arguments);

}  // namespace zq::app
