// The multiplayer screens as a screen of the program.
#pragma once

#include "ui/screens/screen.h"

namespace zq::app {

class Runtime;
struct ScreenRegistry;

constexpr Screen multiplayer_screen{256};

// The screen, and the steps and the query by which the front end's states reach it.
void register_multiplayer_screens(ScreenRegistry& registry);
// Gives the program's screen host its files, sounds, preferences and the mod's rules. Opening the screen does so too.
void bind_multiplayer_screens(Runtime& runtime);

}  // namespace zq::app
