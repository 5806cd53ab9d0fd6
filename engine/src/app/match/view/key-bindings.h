// Key bindings: when the player's keyboard profile counts, and where it comes from.
#pragma once

#include <filesystem>

#include "ui/gadgets/gui-keys.h"

namespace zq::app {

class Runtime;

// From the folder of the player's data. One that can't be used is told on the error stream, and left aside.
// The window menu gets the panel that changes it.
void load_key_bindings(const std::filesystem::path& folder);

bool writes_in_match(const Runtime&);               // a line to others, or a text on the whiteboard
bool keys_remapped(const Runtime&);                 // on the battlefield, while nothing is being written
bool match_key_down(const Runtime&, int scancode);  // the key that stands for it is held
bool control_key_down(const Runtime&, ui::gui_input::ControlKey key);
bool boards_key_down(const Runtime&);  // shows the kill board and the status strip

}  // namespace zq::app
