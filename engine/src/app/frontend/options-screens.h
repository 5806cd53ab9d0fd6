// Options screens: the game's own pages for sound, picture, speeds and music as screens of the front end.
#pragma once

namespace zq::app {

class Runtime;
struct ScreenContext;

// Callbacks of each of the screens.
void enter_options_screen(const ScreenContext& context, void* user);
void tick_options_screen(const ScreenContext& context, void* user);  // sliders may have moved

void activate_options_gadget(Runtime&);  // the one that was pressed
void escape_options_screen(Runtime&);

}  // namespace zq::app
