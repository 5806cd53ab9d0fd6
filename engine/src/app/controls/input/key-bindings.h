// Key bindings: when the player's keyboard profile counts, and where it comes from.
#pragma once

#include <filesystem>

namespace zq::app {

class Runtime;

// From the folder of the player's data. One that can't be used is told on the error stream, and left aside.
// The window menu gets the panel that changes it.
void load_key_bindings(const std::filesystem::path& folder);

bool keys_remapped(const Runtime&);                 // on the battlefield, while nothing is being written
bool match_key_down(const Runtime&, int scancode);  // the key that stands for it is held

}  // namespace zq::app
