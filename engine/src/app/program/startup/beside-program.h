// Beside the program: a game, pictures and settings that whoever packed the program put into its folder.
#pragma once

#include "app/core/options/options.h"

namespace zq::app {

// What the command line names wins. Throws when the pictures' settings can't be used.
void use_what_lies_beside_the_program(Options& options, const std::filesystem::path& program_folder);

}  // namespace zq::app
