// Small services that the game's own rules ask of the program.
#pragma once

#include <string>

#include "base/numbers.h"
#include "ui/gadgets/gui-keys.h"

union SDL_Event;

namespace zq::app {

class Runtime;

// The keys that rules ask about.
using ui::gui_input::ControlKey;
bool control_key_down(const Runtime&, ControlKey key);

void note_window_activation(Runtime&, const SDL_Event&);
bool pointer_shows_cursor(Runtime&);
bool plays_without_keys(Runtime&);  // with a gamepad or with fingers
bool keeps_running_inactive(Runtime&);

// Ends the program after this frame. A message is shown before it goes.
void quit_application(Runtime&, const std::string& message);
void print_memory_status();

}  // namespace zq::app
