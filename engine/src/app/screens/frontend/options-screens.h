// Options screens: the game's own pages for sound, picture, speeds and music as screens of the front end.
#pragma once

#include <cstddef>

#include "ui/screens/screen.h"

namespace zq::app {

class Runtime;
struct ScreenContext;

inline bool is_options_screen(Screen screen) { return screen >= Screen::options && screen <= Screen::music; }

void enter_options_screen(const ScreenContext& context, void* user);

void activate_options_gadget(Runtime&);  // the one that was pressed
void options_bar_moved(Runtime&, std::size_t gadget);
void escape_options_screen(Runtime&);

}  // namespace zq::app
