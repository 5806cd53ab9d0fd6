// The program's entry: reads the command line, then starts the game until nobody asks for another start.
#pragma once

#include <span>

namespace zq::app {

struct RegisteredExtension;

int program_entry(int argument_count, char** arguments);
// With other extensions than those that the game is built with.
int program_entry(int argument_count, char** arguments, std::span<const RegisteredExtension> extensions);

}  // namespace zq::app
