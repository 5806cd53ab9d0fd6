// The main menu as a screen of the program.
#pragma once

namespace zq::app {

class Runtime;
struct ScreenContext;

void load_main_menu_panel(Runtime&);
void enter_main_menu(const ScreenContext& context, void* user);

// The front end's first preferences and states, which show the first screen.
void load_frontend_preferences(Runtime&);
void start_frontend(Runtime&);

}  // namespace zq::app
